/*
 * Opens lists, suggestions, calendars, tips and menus with real input and checks that they stay
 * within their page and that clicks and keys go where they should. The main window shows a yellow
 * workspace, and a smaller page from outside lies over it at a known place. An open popup is
 * noticed by the number of windows on the display, and what it covers by the colour of single
 * screen points. Each test has to close what it opened, because the next one counts windows again.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { keyboardIn } from './page-acts.ts';
import { realViews } from './real-views.ts';
import { watchPoint } from './watched-point.ts';

const { site, open, main, windowSizes, xdotool, desktop } = await realViews();
/**
 * Colour of the workspace around the page. A watched point that shows anything else has been
 * covered.
 */
const BAR = '#ffff00';
const LEFT = 100;
const rows = Array.from({ length: 18 }, (_, n) => `<option>${n}</option>`).join('');
const FIELDS = {
  select: `<select id="field">${rows}</select>`,
  suggestions: `<input id="field" list="rows"><datalist id="rows">${rows}</datalist>`,
  calendar: '<input id="field" type="date">',
};
type Kind = keyof typeof FIELDS;
const KINDS = Object.keys(FIELDS) as Kind[];

/** The workspace around a page from outside, whose field is so far from its upper edge. */
async function pageWith(kind: Kind, { y = 250, height = 100, top = 40, direction = 'ltr' } = {}) {
  // The wide input later shows whether a click and the keys after it reached the workspace.
  await main().page.run(`document.body.innerHTML = '<input style="width: 700px">';
    document.body.style.background = '${BAR}'`);
  const place = `position: fixed; left: 0; top: ${top}px; width: 300px; height: 20px`;
  site.serve(
    '/field',
    `<html dir="${direction}"><style>#field { ${place} }</style>${FIELDS[kind]}
    <script>
      const field = document.querySelector('#field');
    </script>`,
  );
  // What was loaded from the same address before would come back.
  const url = site.url(`/field?${kind}-${top}-${direction}`);
  return open('page', url, { bounds: { x: LEFT, y, width: 300, height } });
}

/** By the keyboard: it may open where the pointer is. */
async function opened(page: Page, count = 2) {
  await page.run('field.focus()');
  // Presses only while the popup is missing, as the same keys could close one that is open. The
  // interval of a second gives it time to appear before the next try.
  const press = () => {
    if (windowSizes().length < count) {
      page.focus();
      xdotool('key', 'alt+Down');
    }
    return windowSizes().length;
  };
  await expect.poll(press, { interval: 1000 }).toBe(count);
}

/**
 * Takes coordinates within the main window and turns them into screen coordinates; further
 * arguments go on to the same xdotool call.
 */
function pointTo(x: number, y: number, ...press: readonly (string | number)[]) {
  const window = main().bounds();
  xdotool('mousemove', window.x + x, window.y + y, ...press);
}

test.each([
  ['select', { y: 250, direction: 'ltr' }, 1],
  ['select', { y: 440, direction: 'rtl' }, 1.5],
  ['suggestions', { y: 250, direction: 'rtl' }, 1],
  ['suggestions', { y: 440, direction: 'ltr' }, 1.5],
  ['calendar', { y: 250, direction: 'rtl' }, 1.5],
  ['calendar', { y: 440, direction: 'ltr' }, 1],
] as const)('what a %s opens stays in its page: %o, zoomed by %s', async (kind, around, zoom) => {
  const page = await pageWith(kind, around);
  page.setZoom(zoom);
  const { x, y } = main().bounds();
  // One point lies 10 pixels above the page and one 10 below it, since the page is 100 high: for
  // `y` 250 these are 240 and 360 in the window.
  const points = [-10, 110].map(from => watchPoint(x + LEFT + 100, y + around.y + from));
  // The yellow must be on the screen first, or the check after opening would prove nothing.
  await expect.poll(() => points.map(colours => colours.at(-1))).toEqual([BAR, BAR]);
  await opened(page);
  // A popup counts as a window before it need be painted, so it gets a second to show its colours.
  await wait(systemClock, 1000);
  expect(points.map(colours => colours.at(-1))).toEqual([BAR, BAR]);
  xdotool('key', 'Escape');
});

test('suggestions stay in their page even if their field does not have the keyboard focus', async () => {
  const page = await pageWith('suggestions');
  const { x, y } = main().bounds();
  const below = watchPoint(x + LEFT + 100, y + 360);
  await expect.poll(() => below.at(-1)).toBe(BAR);
  // Opening a picker from script needs a user's gesture. The click lands at 340, which is 90
  // within the page and so below the field, and leaves the field without focus.
  await page.run('onclick = () => field.showPicker()');
  const click = () => {
    if (windowSizes().length === 1) pointTo(LEFT + 150, 340, 'click', 1);
    return windowSizes().length;
  };
  await expect.poll(click, { interval: 1000 }).toBe(2);
  await wait(systemClock, 500);
  expect(below.at(-1)).toBe(BAR);
  xdotool('key', 'Escape');
});

test('a tip of any height covers nothing above its page', async () => {
  const page = await pageWith('select');
  // A title with 150 lines makes a tip far taller than the space around the page.
  await page.run(`document.documentElement.title = 'word\\n'.repeat(150)`);
  const { x, y } = main().bounds();
  const bar = watchPoint(x + LEFT + 70, y + 240);
  await expect.poll(() => bar.at(-1)).toBe(BAR);
  let step = 0;
  // Moves between 255, 256 and 257, so that the pointer stirs on each try but stays over the page
  // and above its field. The long interval lets it rest until the tip comes.
  const point = () => {
    pointTo(LEFT + 50, 255 + (step++ % 3));
    return windowSizes().length;
  };
  await expect.poll(point, { interval: 2000 }).toBe(2);
  await wait(systemClock, 500);
  // The whole record is compared and not only its end, so a tip that covered the bar for a moment
  // fails too.
  expect(bar).toEqual([BAR]);
  // Takes the pointer off the page so that the tip goes away and the next test finds one window.
  pointTo(0, 0);
  await expect.poll(() => windowSizes().length).toBe(1);
});

test.each(KINDS)('a click beside what a %s has open lands where it was made', async kind => {
  const page = await pageWith(kind);
  await opened(page);
  // This point is on the workspace's input and right of the page, which ends at 400. The one click
  // has to close the popup and also focus the input.
  pointTo(600, 15, 'click', 1);
  await expect.poll(() => windowSizes().length).toBe(1);
  xdotool('type', 'mine');
  const typed = () => main().page.value(`document.querySelector('input').value`);
  await expect.poll(typed).toBe('mine');

  // Clicks at the same place again after a second. This is no double click, which would select the
  // word.
  await wait(systemClock, 1000);
  await opened(page);
  pointTo(600, 15, 'click', 1);
  await expect.poll(() => windowSizes().length).toBe(1);
  xdotool('type', '2');
  // '2' lands behind 'mine', so the second click set the caret and did not select the word.
  await expect.poll(typed).toBe('mine2');
});

test('a click into another window closes an open list or menu, and the next keys go to that window', async () => {
  const page = await pageWith('select');
  const { x, y } = main().bounds();
  const bounds = { x: x + 450, y: y + 300, width: 300, height: 200 };
  const other = desktop.windows.create({ ...bounds, frame: false });
  // A window left over would spoil the window counts of later tests.
  onTestFinished(other.destroy);
  await other.page.load('about:blank');
  await other.page.run('document.body.innerHTML = \'<input style="position: fixed; inset: 0">\'');
  // After the click two windows remain, the main one and the other, so the popup is gone. The
  // input is not emptied between calls, which is why the second one expects '1234'.
  const expectClickAndKeys = async (keys: string, typed: string) => {
    xdotool('mousemove', bounds.x + 150, bounds.y + 100, 'click', 1);
    await expect.poll(() => windowSizes().length).toBe(2);
    await expect.poll(other.isFocused).toBe(true);
    xdotool('type', keys);
    const value = () => other.page.value('document.querySelector("input").value');
    await expect.poll(value).toBe(typed);
  };

  await keyboardIn(main());
  // Puts the other window on top again, so that the click meets it and not the main window.
  other.moveTop();
  await opened(page, 3);
  await expectClickAndKeys('12', '12');
  // The list has rows 1 and 12, so keys that went to it could have changed the choice.
  expect(await page.value('field.value')).toBe('0');

  pointTo(50, 50, 'click', 1);
  await expect.poll(main().isFocused).toBe(true);
  other.moveTop();
  // Not awaited, because the test has to go on while the menu is open.
  void desktop.menus.popup([{ label: 'One', click: () => {} }], main());
  await expect.poll(() => windowSizes().length).toBe(3);
  await expectClickAndKeys('34', '1234');
});

test('a click on a field closes its list, and one on another opens that one', async () => {
  const page = await pageWith('select', { height: 300, top: 10 });
  // Three rows keep the list short, so that it does not lie over the second field. The copy is
  // made after the cut and has three rows as well.
  await page.run(`field.length = 3;
    const other = field.cloneNode(true);
    other.id = 'other';
    other.style = 'position: fixed; left: 0; top: 200px; width: 300px';
    document.body.append(other)`);
  const open = () =>
    windowSizes().length === 2 ? page.value('document.activeElement.id') : 'none';
  await opened(page);
  // The list is open at the start. A click on its field closes it, the next opens it again, one on
  // the other field opens that one instead, and the last closes it.
  for (const [y, field] of [
    [20, 'none'],
    [20, 'field'],
    [210, 'other'],
    [210, 'none'],
  ] as const) {
    pointTo(LEFT + 250, 250 + y, 'click', 1);
    // It stays so. A click that came sooner would be the second half of a double one.
    await wait(systemClock, 1500);
    await expect.poll(open).toBe(field);
  }
});

test('of a list that is larger than its page each row can be chosen, and none by the click that opens it', async () => {
  const page = await pageWith('select');
  const isOpen = () => windowSizes().length === 2;
  // Points 2 pixels inside the lower and the upper edge of the page. Button 5 turns the wheel down
  // and 4 up, so the last row and the first are reached.
  for (const [at, wheel, row] of [
    [98, 5, '17'],
    [2, 4, '0'],
  ] as const) {
    // Press and release are sent apart: the list opens on the press, and the release of that same
    // click must neither choose a row nor close it.
    pointTo(LEFT + 100, 300, 'mousedown', 1);
    await expect.poll(isOpen).toBe(true);
    xdotool('mouseup', 1);
    await wait(systemClock, 500);
    expect(isOpen()).toBe(true);
    // A newer engine's rows are higher, and can be scrolled in the list too.
    pointTo(LEFT + 100, 250 + at, 'click', '--repeat', 5, wheel);
    await wait(systemClock, 500);
    xdotool('click', 1);
    await expect.poll(isOpen).toBe(false);
    await expect.poll(() => page.value('field.value')).toBe(row);
  }
});

test('a list of a page that fills the screen leaves free what says whose page it is', async () => {
  const page = await pageWith('select', { top: 0 });
  const isFull = () => page.value('document.fullscreenElement !== null');
  // Red rows can be told from all else on the screen. Fullscreen is asked for in a click handler
  // because the engine grants it only after a gesture.
  await page.run(`field.style.width = '100%';
    for (const row of field.options) row.style.background = 'red';
    onclick = () => document.documentElement.requestFullscreen()`);
  // Answers true once the page fills the screen; until then it clicks below the field and answers
  // undefined, so the poll goes on.
  const fill = async () => (await isFull()) || void pointTo(LEFT + 100, 340, 'click', 1);
  await expect.poll(fill, { interval: 2000 }).toBe(true);
  const [width = 0] = xdotool('getdisplaygeometry').split(' ').map(Number);
  // The field is at the very top, so a list that opened right below it would cover the point at
  // 30. The one at 200 shows that the list is really open.
  const [notice, list] = [watchPoint(width / 2, 30), watchPoint(width / 2, 200)];
  await opened(page);
  await expect.poll(() => list.at(-1)).toBe('#ff0000');
  // Looks at every colour recorded there, so red that showed only briefly counts too.
  expect(notice).not.toContain('#ff0000');
  xdotool('key', 'Down', 'Return');
  await expect.poll(() => page.value('field.value')).not.toBe('0');
  await wait(systemClock, 1000);
  // Closing the list by a choice must not end fullscreen, and the second before this leaves time
  // for that to happen.
  expect(await isFull()).toBe(true);
});
