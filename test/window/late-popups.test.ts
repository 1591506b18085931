/*
 * Checks that a page cannot open a popup, menu or dialog, or fill the screen, in a way that
 * disturbs a user who has moved on to another page or window. The usual course is to click into a
 * page, which lets it open things for a while, to schedule its script with runLater, and to move
 * the keyboard elsewhere before the script runs. The tests then count the windows and type digits,
 * which must arrive in the field of the place where the user is now.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { keyboardIn } from './page-acts.ts';
import { realViews } from './real-views.ts';

const { site, open, ask, main, touched, windowSizes, xdotool, desktop } = await realViews();

const SUGGESTIONS = '<input list="rows"><datalist id="rows"><option>1234</option></datalist>';
const FIELD = "document.querySelector('input, select')";
/**
 * Asks for the picker of the first field by script, which Chromium allows only for a while after
 * the user has acted in the page.
 */
const OPEN = `${FIELD}.focus(); ${FIELD}.showPicker()`;
const FIELDS = {
  suggestions: SUGGESTIONS,
  calendars: '<input type="date">',
  colours: '<input type="color">',
  files: '<input type="file">',
  // Only newer versions of Chromium let a page open a drop-down list by a script.
  choices: '<select><option>0</option><option>1</option></select>',
};

const typedIn = ({ page }: Window) => page.value("document.querySelector('input').value");

/**
 * Replaces the whole body with one focused field, so that typed keys have a place where they can
 * be read back.
 */
async function addField({ page }: Window) {
  await page.run(`document.body.innerHTML = '<input style="width: 100%">';
    document.querySelector('input').focus()`);
}

/**
 * Opens a page with one field and clicks into it. For 5 seconds, Chromium then lets the page open a
 * list.
 */
async function clickedPage(name: string, html: string) {
  // The workspace gets its field before the page is clicked, because focusing it later would take
  // the keyboard from the page.
  await addField(main());
  const page = await open(name, site.url(`/${name}`));
  await page.run(`document.body.innerHTML = ${JSON.stringify(html)}`);
  await touched(150, 250, page);
  return page;
}

/**
 * Makes the page run the script 1.5 s later. Returns a function that waits until the script has
 * run.
 */
async function runLater(page: Page, script: string) {
  // The flag is set before the script starts, so the wait also ends if the script fails. The delay
  // of 1.5 s leaves time to move the keyboard away, and still lies within the 5 seconds after the
  // click.
  await page.run(`hasRun = false; setTimeout(() => { hasRun = true; ${script}; }, 1500)`);
  return () => expect.poll(() => page.value('hasRun')).toBe(true);
}

/** Opens the suggestions with the keyboard, as the user does. */
async function openSuggestions(page: Page) {
  const before = windowSizes().length;
  await page.run("document.querySelector('input').focus()");
  const press = () => {
    // The key goes out only while no list has been added. A further press could change or close
    // one that is already open.
    if (windowSizes().length === before) {
      page.focus();
      xdotool('key', 'alt+Down');
    }
    return windowSizes().length;
  };
  await expect.poll(press, { interval: 1000 }).toBe(before + 1);
}

function clickWorkspace() {
  const { x, y } = main().bounds();
  xdotool('mousemove', x + 50, y + 15, 'click', 1);
}

test.each(Object.entries(FIELDS))(
  'a page cannot open %s while the user types in another page',
  async (name, html) => {
    const page = await clickedPage(name, html);
    const hasRun = await runLater(page, OPEN);
    clickWorkspace();
    await hasRun();
    // A popup might need a moment to appear, so the windows are counted only after a pause.
    await wait(systemClock, 500);
    expect(windowSizes()).toHaveLength(1);
    xdotool('type', '1234');
    await expect.poll(() => typedIn(main())).toBe('1234');
  },
);

async function typingInOtherWindow() {
  // A real second window with a blank page and a field of its own. It is destroyed after the test,
  // as it would otherwise be counted in the next one.
  const other = desktop.windows.create({ width: 300, height: 200 });
  onTestFinished(other.destroy);
  await other.page.load('about:blank');
  await addField(other);
  await keyboardIn(other);
  return other;
}

test('suggestions open only in the active window, and close when the user goes to another one', async () => {
  const page = await clickedPage('windows', SUGGESTIONS);
  const hasRun = await runLater(page, OPEN);
  const other = await typingInOtherWindow();
  await hasRun();
  await wait(systemClock, 500);
  // The two are the main window and the other one. A list would be the third.
  expect(windowSizes()).toHaveLength(2);
  xdotool('type', '12');
  await expect.poll(() => typedIn(other)).toBe('12');

  // The second half goes the opposite way: the list is opened properly first, and the user leaves
  // afterwards.
  await touched(150, 250, page);
  await openSuggestions(page);
  await keyboardIn(other);
  expect(windowSizes()).toHaveLength(2);
  xdotool('type', '34');
  // The field still holds the 12 from before, so 34 completes it.
  await expect.poll(() => typedIn(other)).toBe('1234');
});

test('suggestions close when the program moves the keyboard focus to another page', async () => {
  const page = await clickedPage('focus', SUGGESTIONS);
  await openSuggestions(page);
  // Moves the focus by a call and not by a click, which could close a list by itself.
  main().page.focus();
  await expect.poll(() => windowSizes().length).toBe(1);
  xdotool('type', '1234');
  await expect.poll(() => typedIn(main())).toBe('1234');
});

test('a page that delays a right click gets no menu after the user has gone to another page', async () => {
  const page = await clickedPage('menu', SUGGESTIONS);
  let menus = 0;
  page.on('context-menu', () => {
    menus += 1;
  });
  // The first right click is a check that a menu is reported at all while the page responds
  // normally.
  xdotool('click', 3);
  await expect.poll(() => menus).toBe(1);
  // Holds the page up for 2 seconds in its handler. The click into the workspace falls into that
  // time, so the page's answer comes after the user has left.
  await page.run(`hasRun = false;
    oncontextmenu = () => { for (const end = Date.now() + 2000; Date.now() < end; ); hasRun = true; }`);
  xdotool('click', 3);
  clickWorkspace();
  await expect.poll(() => page.value('hasRun')).toBe(true);
  await wait(systemClock, 500);
  expect(menus).toBe(1);
});

test('a print dialog leaves the keyboard focus to another window in which the user types', async () => {
  const page = await clickedPage('prints', SUGGESTIONS);
  const hasRun = await runLater(page, 'print()');
  const other = await typingInOtherWindow();
  await hasRun();
  // The main window, the other window and the print dialog, which may open here but must not take
  // the keys.
  await expect.poll(() => windowSizes().length).toBe(3);
  // Waits, because the dialog might take the focus a moment after it has appeared.
  await wait(systemClock, 1000);
  xdotool('type', '1234');
  await expect.poll(() => typedIn(other)).toBe('1234');
  // The dialog goes together with the page it belongs to, which leaves two windows.
  await ask('destroy', 'prints');
  await expect.poll(() => windowSizes().length).toBe(2);
});

test('a page cannot fill the screen while the user types in another window', async () => {
  const page = await clickedPage('fills', SUGGESTIONS);
  // A refusal rejects the promise, and catching it in the page keeps it from being an unhandled
  // error.
  const hasRun = await runLater(
    page,
    'document.documentElement.requestFullscreen().catch(() => {})',
  );
  const other = await typingInOtherWindow();
  await hasRun();
  await wait(systemClock, 1000);
  xdotool('type', '1234');
  await expect.poll(() => typedIn(other)).toBe('1234');
  expect(await page.value('document.fullscreenElement')).toBeNull();
});

test('a page that could not fill the screen can fill it after the next click', async () => {
  const page = await clickedPage('fills', SUGGESTIONS);
  const fill = 'document.documentElement.requestFullscreen()';
  const hasRun = await runLater(page, fill);
  clickWorkspace();
  await hasRun();
  const isFull = () => page.value('document.fullscreenElement !== null');
  await wait(systemClock, 500);
  // The request came after the user had clicked into the workspace, so it must have had no effect.
  expect(await isFull()).toBe(false);

  // From now on the page asks within the click itself, when the user is there.
  await page.run(`addEventListener("click", () => ${fill})`);
  await touched(150, 250, page);
  await expect.poll(isFull).toBe(true);
  await wait(systemClock, 500);
  // Checked again after a pause, since the page might fill the screen and fall back at once.
  expect(await isFull()).toBe(true);
  xdotool('key', 'Escape');
  await expect.poll(isFull).toBe(false);
});

test('no print dialog opens for a page that is hidden', async () => {
  const page = await clickedPage('print', SUGGESTIONS);
  // Hides the page but keeps it open, so that the refusal below comes from its being hidden.
  await ask('setBounds', 'print', { x: 100, y: 100, width: 300, height: 200, visible: false });
  // Here the program itself asks for the dialog, and the call must fail as cancelled without
  // showing one.
  await expect(page.print({})).rejects.toMatchObject({ code: 'cancelled' });
  expect(windowSizes()).toHaveLength(1);
});
