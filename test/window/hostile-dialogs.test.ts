/*
 * Drives a real window with simulated keys and clicks, and checks that a page cannot steer tips,
 * file dialogs, message boxes or print dialogs. The single call of realViews supplies the desktop,
 * the site and the main window that the tests share. Dialogs are watched from outside, by their
 * title or by the number and size of the windows, since a page cannot see them. Helpers first
 * bring a page or the file dialog into a known state, then a test presses keys and polls until the
 * window system shows the outcome.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { safely } from '../../src/shared/guarded.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { realViews } from './real-views.ts';

const { site, desktop, open, main, touched, xdotool, windowSizes } = await realViews();

test('a page has nothing drawn or loaded by what its tip says', async () => {
  const view = await open('tip', site.url('/'));
  await view.run(`document.documentElement.style.height = '100%';
    document.documentElement.title = '<img src="file:///dev/ptmx">'`);
  const { x, y } = main().bounds();
  // The random step makes a repeated poll a new movement of the pointer, and the long interval
  // then lets it rest so that a tip can appear. The second window is that tip.
  const rest = () => {
    xdotool('mousemove', x + 150 + Math.random() * 100, y + 200);
    return windowSizes();
  };
  await expect.poll(rest, { interval: 1500 }).toHaveLength(2);
  // An answer shows that the page still runs after its tip was drawn.
  expect(await view.value('1 + 1')).toBe(2);
});

test('the question whether to replace a file shows its name as it stands', async () => {
  // A name of 160 characters without a slash, so the disk accepts it. Read as markup it would be
  // forty line breaks.
  const defaultPath = join(await temporaryFolder(), '<br>'.repeat(40));
  writeFileSync(defaultPath, '');
  const close = new AbortController();
  const saved = desktop.dialogs.showSaveDialog({ defaultPath, signal: close.signal });
  const ask = () => {
    // Return goes out while the main window and the save dialog are the two there. Once the
    // question is the third, another Return would answer it.
    if (windowSizes().length === 2) xdotool('key', 'Return');
    return windowSizes();
  };
  await expect.poll(ask, { interval: 1000 }).toHaveLength(3);
  const heights = windowSizes().map(([, height]) => height);
  // Forty line breaks would make the question far taller than this.
  expect(Math.min(...heights)).toBeLessThan(250);
  close.abort();
  await saved;
});

test('pages have no functions that write files on the disk or that Qt does not support', async () => {
  const view = await open('offers', site.url('/'));
  const offers = `[
    ...['showOpenFilePicker', 'showSaveFilePicker', 'showDirectoryPicker', 'EyeDropper',
      'SpeechRecognition']
      .filter(name => name in window),
    ...['hid', 'serial', 'xr', 'presentation', 'registerProtocolHandler']
      .filter(name => name in navigator),
  ]`;
  expect(await view.value(offers)).toEqual([]);
});

/**
 * A search without a match makes xdotool fail, which becomes an empty string here, so '' means
 * that no such window is visible. Otherwise the result is the window's id.
 */
const dialog = (name: string) =>
  safely(() => xdotool('search', '--onlyvisible', '--name', `^${name}$`), '').trim();

/** Does it once, as soon as the person presses a key in the page. */
async function pageThat(does: string) {
  const view = await open('pressed', site.url(`/${crypto.randomUUID()}`));
  await touched(150, 150, view);
  // The handler removes itself before it acts, so a repeated key does nothing more. What it does
  // runs within a key press, which a page needs to open a file dialog.
  await view.run(`onkeydown = () => { onkeydown = null; ${does}; }`);
  return view;
}

/**
 * Assigned without a declaration, so the field becomes a global of the page that a test can read
 * later.
 */
const FIELD = `wanted = Object.assign(document.createElement('input'), { type: 'file' })`;

/** Where the next dialog begins. */
async function lastFolder() {
  const folder = await temporaryFolder();
  const saved = desktop.dialogs.showSaveDialog({ defaultPath: join(folder, 'last') });
  // Return is repeated because nothing tells when the dialog starts to take keys. The timer must
  // stop even if the dialog fails, or its keys would reach later dialogs.
  const answering = setInterval(() => xdotool('key', 'Return'), 500);
  await saved.finally(() => clearInterval(answering));
  return folder;
}

test('a site gets a folder once the person has marked it, and not by Enter alone', async () => {
  const folder = await lastFolder();
  mkdirSync(join(folder, 'inner'));
  writeFileSync(join(folder, 'inner', 'a.txt'), '');
  const view = await pageThat(`${FIELD}; wanted.webkitdirectory = true; wanted.click()`);
  xdotool('key', 'a');
  const choosing = () => dialog('Find Directory');
  await expect.poll(choosing).not.toBe('');
  for (const _ of [1, 2, 3]) xdotool('sleep', 0.6, 'key', 'Return');
  await wait(systemClock, 500);
  expect(choosing()).not.toBe('');
  xdotool('type', 'inner');
  // Gives true once the dialog is gone. Until then it presses Return and gives undefined, which
  // keeps the poll going.
  const choose = () => choosing() === '' || void xdotool('key', 'Return');
  await expect.poll(choose, { interval: 700 }).toBe(true);
  await expect.poll(() => view.value('wanted.files[0]?.name')).toBe('a.txt');
});

// The second comes before the dialog, or falls on it.
test.each([10, 300])(
  'who clicks a field for files twice, %i ms apart, chooses by the keys alone',
  async delay => {
    writeFileSync(join(await lastFolder(), 'a.txt'), '');
    site.serve('/twice', '<input type="file" style="position: fixed; inset: 0">');
    const view = await open(`twice-${delay}`, site.url('/twice'));
    await touched(150, 150, view);
    const choosing = () => dialog('Open');
    await expect.poll(choosing).not.toBe('');
    // The click made by touched has already opened a dialog. It is dismissed so that the double
    // click starts without one.
    xdotool('key', 'Escape');
    await expect.poll(choosing).toBe('');
    await wait(systemClock, 1000);
    xdotool('click', '--repeat', 2, '--delay', delay, 1);
    await expect.poll(choosing).not.toBe('');
    // Both sides are window ids, so this compares the focused window with the dialog.
    const hasKeyboard = () => xdotool('getwindowfocus').trim() === choosing();
    await expect.poll(hasKeyboard).toBe(true);
    // A press in the page behind it asks for no further files either.
    xdotool('windowmove', '--sync', choosing(), 800, 400, 'sleep', 0.6, 'click', 1, 'sleep', 0.3);
    await expect.poll(hasKeyboard).toBe(true);
    xdotool('sleep', 0.6, 'type', 'a.txt');
    xdotool('key', 'Return');
    await expect.poll(choosing).toBe('');
    await expect
      .poll(() => view.value('document.querySelector("input").files[0]?.name'))
      .toBe('a.txt');
  },
);

test('a field for files has no names searched by a pattern of the page', async () => {
  const folder = await lastFolder();
  // The names have up to 244 characters and end in b, while the patterns below end in a. With 3 to
  // 42 wildcard pairs in a pattern, a matcher that backtracks would try a vast number of ways
  // before it gives up.
  for (let name = 0; name < 50; name += 1) {
    writeFileSync(join(folder, `${name}${'.a'.repeat(120)}.b`), '');
  }
  const patterns = `Array.from({ length: 40 }, (_, more) => '.' + '?*'.repeat(3 + more) + 'a')`;
  await pageThat(`${FIELD}; wanted.accept = ${patterns}; wanted.click()`);
  xdotool('key', 'a');
  await expect.poll(() => dialog('Open')).not.toBe('');
  await wait(systemClock, 1000);
  // The workspace must still answer while the dialog stands open over these names.
  expect(await main().page.value('1 + 1')).toBe(2);
  xdotool('key', 'Escape');
  await expect.poll(() => dialog('Open')).toBe('');
});

const QUESTION = { title: 'Asked', message: 'Now?', buttons: ['Yes', 'No'], cancelId: 1 };

/** As on every display of a person: a key that is held comes again and again. */
function repeatKeys(how: 'On' | 'Off') {
  // Without the pointer type, ctypes would take the result for a C int and cut off a 64-bit
  // address. Closing the display also sends the request that is still buffered.
  const script = `from ctypes import CDLL, c_void_p
x11 = CDLL("libX11.so.6")
x11.XOpenDisplay.restype = c_void_p
display = c_void_p(x11.XOpenDisplay(None))
x11.XAutoRepeat${how}(display)
x11.XCloseDisplay(display)`;
  execFileSync('/usr/bin/python3', ['-c', script]);
}

test.each([
  ['Print', 'print()'],
  ['Asked', ''],
])('Enter that is still held answers no dialog: %s', async (name, does) => {
  await pageThat(does);
  repeatKeys('On');
  onTestFinished(() => repeatKeys('Off'));
  xdotool('keydown', 'Return');
  // The key is already down when the question is asked. For the print case this is false, and
  // awaiting it at the end does nothing.
  const asked = name === 'Asked' && desktop.dialogs.showMessageBox(QUESTION, main());
  await expect.poll(() => dialog(name)).not.toBe('');
  await wait(systemClock, 1500);
  xdotool('keyup', 'Return');
  expect(dialog(name)).not.toBe('');
  xdotool('key', 'Escape');
  await expect.poll(() => dialog(name)).toBe('');
  await asked;
});

test('what is pressed as soon as a question is there answers nothing', async () => {
  let isSoon = false;
  while (!isSoon) {
    const asked = desktop.dialogs.showMessageBox(QUESTION);
    // Holds the time just after the last search that found no question, from which the age of the
    // question is estimated.
    let unseenAt = performance.now();
    // In one go, or a busy computer would always be too late.
    const keys = ['windowfocus', 'key', '--window', 0, 'Return', 'alt+y', 'space'];
    const press = () => {
      // The keys are chained to the search, so they go out only if it finds the window. Success
      // prints nothing; a failed search throws and gives false.
      const pressed = safely(
        () => xdotool('search', '--onlyvisible', '--name', '^Asked$', ...keys) === '',
        false,
      );
      if (!pressed) unseenAt = performance.now();
      return pressed;
    };
    await expect.poll(press, { interval: 1 }).toBe(true);
    // On a busy computer it may come so late that it counts.
    isSoon = performance.now() - unseenAt < 350;
    // Escape ends the question with cancelId, which is 1. Had an early key counted as Yes, the
    // response would be 0.
    xdotool('sleep', 0.3, 'key', 'Escape');
    const { response } = await asked;
    if (isSoon) expect(response).toBe(QUESTION.cancelId);
  }
});
