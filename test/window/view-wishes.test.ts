/*
 * Tests what an outside page may ask of the desktop: the full screen, printing, files, the
 * keyboard and a picture of itself. One desktop with its main window serves all the tests, so
 * state such as occlusion is set back at the end of a test. Clicks and keys come from xdotool as
 * from a person, and the outcome is read from the page's title or values. As the window manager
 * and the engine take their time, most acts are repeated by a poll until their effect shows.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { safely } from '../../src/shared/guarded.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { outcomeOf } from './page-acts.ts';
import { realViews } from './real-views.ts';
import { watchPoint } from './watched-point.ts';

const { site, open, ask, main, touched, windowSizes, xdotool } = await realViews();
/**
 * Gives the id of the visible print dialog, or an empty text while there is none, as safely turns
 * the failed search into its second argument. It can therefore be polled both for coming and for
 * going.
 */
const printDialog = () =>
  safely(() => xdotool('search', '--onlyvisible', '--name', '^Print$').trim(), '');

/** A click anywhere in the page does it. */
async function pageThat(does: string) {
  site.serve(
    '/',
    `<style>html { height: 100% }</style><script>onclick = () => { ${does} };</script>`,
  );
  // At an address of its own, or the page of another test would come back as it was.
  const view = await open('a', site.url(`/?${encodeURIComponent(does)}`));
  const { x, y } = main().bounds();
  // The point is 150 to the right of and below the corner of the window's bounds, which lies
  // within the view.
  const click = () => xdotool('mousemove', x + 150, y + 150, 'click', 1);
  return { view, click };
}

test('a page fills the screen until the person presses Escape, whatever it does with the key', async () => {
  const { view, click } = await pageThat('document.documentElement.requestFullscreen()');
  // The page swallows each key it gets, so leaving by Escape can't depend on its consent. Its
  // title says whether it is in full screen.
  await view.run(`onkeydown = event => event.preventDefault();
    document.onfullscreenchange = () => { document.title = String(document.fullscreenElement !== null); }`);
  const width = () => view.value('innerWidth');
  const before = await width();
  const bounds = main().bounds();
  // Until the title is 'true' each try clicks once more and yields undefined, which fails the
  // poll. After that it yields true without a click, so full screen isn't asked for a second time.
  await expect.poll(() => view.title() === 'true' || void click(), { interval: 1000 }).toBe(true);
  await expect.poll(width).toBe(await view.value('screen.width'));
  // For a moment the window that comes back passes for a plain one.
  main().minimize();
  // Showing the window before it has really gone would not test its return.
  await expect.poll(() => safely(windowSizes, [])).toEqual([]);
  main().show();
  // A wrong exit from full screen would come a little late, so the title is read after a pause
  // rather than polled, which would pass at once.
  await wait(systemClock, 1500);
  expect(view.title()).toBe('true');
  xdotool('key', 'Escape');
  await expect.poll(() => view.title()).toBe('false');
  await expect.poll(width).toBe(before);
  await expect.poll(main().bounds).toEqual(bounds);
});

test('a page that fills the screen shows its site at each click, but not when the pointer only moves', async () => {
  const { view, click } = await pageThat('document.documentElement.requestFullscreen()');
  // A plain red page makes anything drawn above it visible as another colour.
  await view.run("document.documentElement.style.background = '#ff0000'");
  const isFull = () => view.value('document.fullscreenElement !== null');
  await expect.poll(async () => (await isFull()) || void click(), { interval: 1000 }).toBe(true);
  // The click further down must show the notice alone, and not ask for full screen once more.
  await view.run('onclick = null');
  // The command prints two numbers, such as "1400 900", of which the first puts the watched point
  // at 700, the middle of the upper edge.
  const [width = 0] = xdotool('getdisplaygeometry').split(' ').map(Number);
  const notice = watchPoint(width / 2, 30);
  // Red here means that whatever was shown on entering has gone, so the next change belongs to the
  // next act.
  await expect.poll(() => notice.at(-1)).toBe('#ff0000');
  // That nothing appears can't be polled for, so half a second passes before the colour is read.
  xdotool('mousemove', 300, 400, 'sleep', 0.1, 'mousemove', 310, 410, 'sleep', 0.5);
  expect(notice.at(-1)).toBe('#ff0000');
  xdotool('click', 1);
  await expect.poll(() => notice.at(-1)).not.toBe('#ff0000');
  xdotool('key', 'Escape');
  await expect.poll(isFull).toBe(false);
});

test('a film of the workspace fills the screen above pages from outside, until Escape', async () => {
  // An empty act gives a view that does nothing when clicked; it is only there to lie above the
  // workspace.
  const { view } = await pageThat('');
  const { page } = main();
  const width = () => page.value('innerWidth');
  const before = await width();
  await page.run('onclick = () => document.documentElement.requestFullscreen()');
  const { x, y } = main().bounds();
  const isFull = () => page.value('document.fullscreenElement !== null');
  // So near the corner the click reaches the workspace's own page beside the view.
  const click = () => xdotool('mousemove', x + 5, y + 5, 'click', 1);
  await expect.poll(async () => (await isFull()) || void click(), { interval: 1000 }).toBe(true);
  await expect.poll(width).toBe(await page.value('screen.width'));
  await page.run('onclick = null');
  // The answer is the position in the list of the page that the click reached. At the same point
  // it is 1, the workspace, while the film is on, and 0, the view, once it has ended.
  expect(await touched(150, 150, view, page)).toBe(1);
  xdotool('key', 'Escape');
  await expect.poll(isFull).toBe(false);
  await expect.poll(width).toBe(before);
  expect(await touched(150, 150, view, page)).toBe(0);
});

test.each([
  ['a page that prints itself', 'print()'],
  [
    'a frame that prints itself',
    'document.body.append(document.createElement("iframe")); frames[0].print()',
  ],
])('%s has the person asked, also when it was printed before', async (_, prints) => {
  // The title is set after the call to print in the same click, so 'asked' tells that the script
  // got past it.
  const { view, click } = await pageThat(`${prints}; document.title = "asked"`);
  // Printing to a file first must not make the page's later print() skip the dialog.
  await view.printToPdf();
  await expect.poll(() => view.title() === 'asked' || void click(), { interval: 1000 }).toBe(true);
  await expect.poll(printDialog).not.toBe('');
  // The person goes on beside it, and can lock the workspace.
  expect(await touched(10, 10, main().page)).toBe(0);
  // The key is sent to the dialog by its id, as the click just before went to the main window. The
  // page must still answer afterwards.
  xdotool('key', '--window', printDialog(), 'Escape');
  expect(await view.value('1 + 1')).toBe(2);
});

test('a page gets several files at once, whatever signs their names have', async () => {
  const folder = await temporaryFolder();
  // Quotes inside the names would break a list of quoted names that doesn't escape them, and the
  // last name has several.
  const names = ['b.txt', 'דו"ח.txt', 'עו"ד "כהן" בע"מ.txt'];
  for (const name of names) writeFileSync(join(folder, name), '');
  const { view, click } = await pageThat(`const wanted = document.createElement("input");
    wanted.type = "file";
    wanted.multiple = true;
    wanted.onchange = () => { names = [...wanted.files].map(file => file.name); };
    wanted.click()`);
  // Defined beforehand, so that reading it before the choice gives an empty list and not an error.
  await view.run('names = []');
  const dialog = () => safely(() => xdotool('search', '--onlyvisible', '--name', '^Open$'), '');
  await expect.poll(() => dialog() !== '' || void click(), { interval: 1000 }).toBe(true);
  // What comes before anybody can have read it doesn't count.
  xdotool('sleep', 0.6, 'type', '--window', dialog().trim(), `${folder}\n`);
  // Takes the dialog's corner from text such as "Position: 200,150", for which the click below
  // lands at 600,400, among the files.
  const [, left, top] = /(\d+),(\d+)/.exec(xdotool('getwindowgeometry', dialog().trim())) ?? [];
  // The click gives the list of files the keyboard, so that ctrl+a marks the files there before
  // alt+o opens them. It returns nothing, so the poll repeats it until the dialog has gone.
  const choose = () => {
    xdotool(
      'mousemove',
      Number(left) + 400,
      Number(top) + 250,
      'click',
      1,
      'key',
      'ctrl+a',
      'alt+o',
    );
  };
  // Both sides are sorted, as the order in which the dialog hands the files over doesn't matter.
  const chosen = async () => ((await view.value('names')) as string[]).toSorted();
  await expect.poll(async () => dialog() === '' || choose(), { interval: 1000 }).toBe(true);
  await expect.poll(chosen).toEqual(names.toSorted());
});

test('a page learns that the keyboard has gone elsewhere, also after its own drop-down', async () => {
  site.serve('/choice', '<select autofocus><option>one</option><option>two</option></select>');
  const view = await open('a', site.url('/choice'));
  await ask('focus', 'a');
  // Gives false without focus and the chosen value with it, so one poll checks both.
  const isChosen = () =>
    view.value('document.hasFocus() && document.querySelector("select").value');
  await expect.poll(isChosen).toBe('one');
  xdotool('key', 'alt+Down');
  // The open drop-down counts as a window of its own, and the keys must wait until it is there.
  await expect.poll(() => windowSizes().length).toBe(2);
  xdotool('key', 'Down', 'Return');
  await expect.poll(isChosen).toBe('two');
  main().page.focus();
  await expect.poll(() => view.value('document.hasFocus()')).toBe(false);
});

test('a PDF file is shown as a page, and printed as it is', async () => {
  const view = await open('a', site.url('/paper.pdf'));
  const kind = () => view.value(`document.querySelector('embed')?.type`);
  await expect.poll(kind).toBe('application/pdf');
  // The output has to start with the bytes of a PDF file whose first object follows its header at
  // once, as a sign that it is the file itself and not a new print of the viewer.
  const file = /^%PDF-1.4 1 0 obj/;
  expect(Buffer.from(await view.printToPdf()).toString()).toMatch(file);

  // From a frame too, above which newer engines have a button for it.
  site.serve('/around', '<iframe src="/paper.pdf"></iframe>');
  await ask('navigate', 'a', site.url('/around'));
  const frame = "document.querySelector('iframe')";
  await expect
    .poll(() => view.value(`${frame}?.contentDocument.contentType`))
    .toBe('application/pdf');
  // The focus is put into the frame, so that printing has the paper to choose and not the page
  // around it.
  await view.run(`${frame}.focus()`);
  // Not awaited yet: the dialog has to be worked through first, and the promise is awaited once it
  // has closed.
  const printed = view.print();
  await expect.poll(printDialog).not.toBe('');
  const path = join(await temporaryFolder(), 'frame.pdf');
  // ctrl+a marks the path that the dialog suggests, so the typed one replaces it instead of being
  // added to it.
  const keys = ['key', 'alt+f', 'ctrl+a', 'sleep', 0.3];
  xdotool('windowfocus', '--sync', printDialog(), 'sleep', 0.6, ...keys);
  xdotool('type', path);
  // The first one may go to the names that the dialog offers.
  await expect
    .poll(() => printDialog() === '' || void xdotool('key', 'Return'), { interval: 700 })
    .toBe(true);
  await printed;
  expect(readFileSync(path, 'utf8')).toMatch(file);
});

test('a page leaves a picture of what it shows, but none once it is out of sight', async () => {
  await open('a', site.url('/titles'));
  // The data may be missing altogether, and then the comparison with 0 gives false rather than an
  // error.
  const hasPicture = () =>
    outcomeOf(
      main().page,
      `door.request('managed-browser:picture', 'a').then(({ data }) => data?.length > 0)`,
    );
  expect(await hasPicture()).toBe(true);
  await ask('setModalOcclusion', true);
  expect(await hasPicture()).toBe(false);
  // The window is shared, and the tests that follow need their views in sight.
  await ask('setModalOcclusion', false);
});

test('a file is dropped into a field of a page, and leads no page away', async () => {
  const file = join(await temporaryFolder(), 'דוח.txt');
  writeFileSync(file, 'hello');
  // The field covers the left half of the view, so a drop at 150 is meant for it.
  site.serve('/drop', `<input type="file" style="position: fixed; inset: 0 50% 0 0; width: 50%">`);
  const view = await open('a', site.url('/drop'));
  const window = main();
  const { x, y } = window.bounds();
  await touched(700, 500, window.page);
  await window.page.run(`onmousedown = () => { window.isHeld = true; }`);

  /** From the window's own page to a place in the view. */
  async function drop(to: number) {
    await window.page.run('window.isHeld = false');
    xdotool('mousemove', x + 700, y + 500, 'mousedown', 1);
    // The drag may start only once the page itself has seen the button go down.
    await expect.poll(() => window.page.value('isHeld')).toBe(true);
    const dragged = window.page.drag(file, '');
    // The pointer goes 20 to the right and back in short steps with pauses, so that the view sees
    // a drag that moves over it before the button is let go.
    for (const step of [0, 10, 20, 10, 0]) {
      xdotool('mousemove', x + to + step, y + 200, 'sleep', 0.2);
    }
    xdotool('mouseup', 1);
    await dragged;
  }
  await drop(150);
  const name = () => view.value(`document.querySelector('input').files[0]?.name`);
  await expect.poll(name).toBe('דוח.txt');
  // After a second drop further to the right the view must still answer, and neither have left its
  // address nor be about to.
  await drop(340);
  expect(await view.value('1 + 1')).toBe(2);
  expect([view.url(), view.isLoading()]).toEqual([site.url('/drop'), false]);
});

test('a page keeps the keyboard on its way to another site', async () => {
  const view = await open('a', site.url('/titles'));
  // The click gives the view the keyboard. Nothing focuses it again after the navigation, so a key
  // that is heard on the other site shows that the focus went along.
  await touched(150, 150, view);
  await ask('navigate', 'a', site.url('/there', 'other.example.com'));
  await view.run("onkeydown = () => { document.title = 'heard'; }");
  await expect
    .poll(() => view.title() === 'heard' || void xdotool('key', 'a'), { interval: 500 })
    .toBe(true);
});
