/*
 * Tries the parts of the desktop that the system draws or shares, such as message boxes, file
 * dialogs, menus, the tray and the clipboard, by pressing real keys and buttons through xdotool.
 * Most tests open a dialog without awaiting it, find its window by title, act on it and then await
 * the answer. One desktop serves them all, so language, letter size and the folder of the last
 * dialog carry over from test to test. The settings file is written before that desktop is made.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { safely } from '../../src/shared/guarded.ts';
import { lacking } from '../support/lacking.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { NO_WORDS } from './no-words.ts';
import { realDesktop } from './real-desktop.ts';

/** Where all programs of one kind keep what the person has beside the files in their dialogs. */
const settings = join(process.env.XDG_CONFIG_HOME ?? '', 'QtProject.conf');
const PLACES = 'shortcuts=file:, file:///usr/share\n';
mkdirSync(dirname(settings), { recursive: true });
writeFileSync(settings, `[FileDialog]\nsidebarWidth=140\n${PLACES}`);

const { desktop, xdotool } = realDesktop();

/** Presses keys until the work has ended: a dialog takes a moment to get the focus. */
async function pressing<T>(key: string, work: Promise<T>): Promise<T> {
  // Presses every 100 ms, so a key may arrive more than once. The timer ends with the work, even
  // if that fails, lest it press on into the next test.
  const timer = setInterval(() => xdotool('key', key), 100);
  return work.finally(() => clearInterval(timer));
}

const QUESTION = {
  type: 'question',
  message: 'למחוק את הקובץ?',
  detail: 'אין דרך חזרה',
  buttons: ['מחק', 'השאר', 'ביטול'],
  defaultId: 1,
  cancelId: 2,
} as const;

test('a message box answers with the pressed button, or as cancelled', async () => {
  // Responses are places in the list of buttons: Return gives the defaultId 1, Escape the cancelId
  // 2.
  const answer = { response: 1, checkboxChecked: false };
  expect(await pressing('Return', desktop.dialogs.showMessageBox(QUESTION))).toEqual(answer);

  const cancelled = { ...answer, response: 2 };
  expect(await pressing('Escape', desktop.dialogs.showMessageBox(QUESTION))).toEqual(cancelled);
  // A box closed by its signal answers as if the person had cancelled it.
  const signal = AbortSignal.timeout(100);
  expect(await desktop.dialogs.showMessageBox({ ...QUESTION, signal })).toEqual(cancelled);
});

test('a message box without a window stays above the one in front, wherever the person clicks', async () => {
  const window = desktop.windows.create({ width: 900, height: 700 });
  await expect.poll(window.isFocused).toBe(true);
  // No window is handed over, so the box has no owner that would keep it in front.
  const answered = desktop.dialogs.showMessageBox({ ...QUESTION, title: 'Asked' });
  await expect.poll(() => xdotool('search', '--onlyvisible', '--name', 'Asked')).not.toBe('');
  const { x, y } = window.bounds();
  // It takes the keyboard once more after a double click's time.
  xdotool('mousemove', x + 20, y + 20, 'sleep', 1, 'click', 1);
  // %1 is the first window that the search found, so the pointer goes to 20, 20 within the box and
  // not on the screen.
  xdotool('search', '--name', 'Asked', 'mousemove', '--window', '%1', 20, 20, 'click', 1);
  expect(await pressing('Return', answered)).toMatchObject({ response: 1 });
  window.destroy();
});

/**
 * Opens a box only to measure it: polls until the window has a geometry, reads its height, then
 * closes it through the signal and waits until it is gone.
 */
async function heightOfBox(title: string, message: string, detail = '') {
  const close = new AbortController();
  const box = { title, message, detail, cancelId: 0, signal: close.signal };
  const closed = desktop.dialogs.showMessageBox(box);
  const place = () => xdotool('search', '--onlyvisible', '--name', title, 'getwindowgeometry');
  // The geometry is printed as width x height, so the digits after the x are the height.
  const height = () => /x(\d+)/.exec(place())?.[1];
  await expect.poll(height).toBeDefined();
  const found = Number(height());
  close.abort();
  await closed;
  return found;
}

test('a message box shows what a page wrote as it stands, and no HTML', async () => {
  // Taken as HTML, message and detail would make 40 empty lines each and a box far above 400
  // pixels; as text each is 160 characters.
  const lines = '<br>'.repeat(40);
  expect(await heightOfBox('Written', lines, lines)).toBeLessThan(400);
});

test('a message box grows with a long message instead of cutting it', async () => {
  const short = await heightOfBox('Short', 'word');
  expect(await heightOfBox('Long', 'word '.repeat(100))).toBeGreaterThan(short + 40);
});

test('a message box is as large as the person wants letters', async () => {
  const small = await heightOfBox('Small', 'word');
  desktop.application.setLetters(2);
  expect(await heightOfBox('Large', 'word')).toBeGreaterThan(small * 1.5);
  // Later boxes on the same desktop would otherwise keep the large letters.
  desktop.application.setLetters(1);
});

test('a file is saved where the person says, or nowhere', async () => {
  const defaultPath = join(desktop.application.folder('temp'), 'גיבוי.kelvora-backup');
  const options = { defaultPath, filters: [{ name: 'גיבוי', extensions: ['kelvora-backup'] }] };
  const { showSaveDialog } = desktop.dialogs;
  const saved = { canceled: false, filePath: defaultPath };
  expect(await pressing('Return', showSaveDialog(options))).toEqual(saved);
  expect(await pressing('Escape', showSaveDialog(options))).toMatchObject({ canceled: true });
  const next = await pressing('Return', showSaveDialog({ defaultPath: 'דו"ח "1".txt' }));
  // The quotation mark within the word becomes ״ and those around the 1 become ”, and the bare
  // name lands in the temp folder.
  expect(next.filePath).toBe(join(desktop.application.folder('temp'), 'דו״ח ”1”.txt'));
});

test('what was marked in a window that is gone is pasted nowhere by the wheel of the mouse', async () => {
  const open = async (text: string) => {
    const window = desktop.windows.create({ width: 400, height: 300 });
    const field = `<textarea autofocus style="width: 100%; height: 200px">${text}</textarea>`;
    await window.page.load(`data:text/html,${field}`);
    return window;
  };
  const locked = await open('4871');
  // Focuses and marks anew at each poll, until the selection ends at 4, the length of the text.
  const marked = () => {
    locked.page.focus();
    xdotool('key', 'ctrl+a');
    return locked.page.value('document.activeElement.selectionEnd');
  };
  await expect.poll(marked).toBe(4);
  locked.destroy();
  const { page, bounds } = await open('');
  const { x, y } = bounds();
  // Button 2 is the wheel, which on X pastes what was last marked in any window.
  xdotool('mousemove', x + 200, y + 100, 'click', 2);
  xdotool('key', 'x');
  const written = () => page.value('document.activeElement.value');
  await expect.poll(written).toMatch('x');
  // The x is typed after the click, so pasted text would stand in the field by the time the x
  // does. The poll waits for the x, and this line then checks that nothing is beside it.
  expect(await written()).toBe('x');
});

test('a name that is typed over the offered one keeps its ending', async () => {
  const saved = desktop.dialogs.showSaveDialog({ title: 'Named', defaultPath: 'סרטון.WEBM' });
  const search = ['search', '--onlyvisible', '--name', 'Named'];
  await expect.poll(() => xdotool(...search)).not.toBe('');
  // Sent as one command, so the typing goes to the window that the search found, once it has the
  // focus.
  xdotool(...search, 'windowfocus', '--sync', 'type', 'x 3/1');
  const { filePath } = await pressing('Return', saved);
  // The slash can't be part of a file name and becomes a dash; the ending comes from the offered
  // name, capitals included.
  expect(basename(filePath)).toBe('x 3-1.WEBM');
});

test.each([
  ['between quotation marks', (path: string) => `"${path}"`],
  ['as it stands', (path: string) => path],
])('a file is found by its path that was pasted %s', async (_, copied) => {
  // Folder and file have quotation marks in their own names, so only a pair around the whole path
  // may be taken off.
  const folder = join(await temporaryFolder(), 'דו"חות');
  mkdirSync(folder);
  const file = join(folder, 'עו"ד 1.txt');
  writeFileSync(file, '');
  await desktop.clipboard.write([{ type: 'text/plain', text: copied(file) }]);
  const chosen = desktop.dialogs.showOpenDialog({ title: 'Pasted', defaultPath: '/usr/share/' });
  await expect.poll(() => xdotool('search', '--onlyvisible', '--name', 'Pasted')).not.toBe('');
  // Inner calls are evaluated first, so each round presses Return, ctrl+v and ctrl+a. What one
  // round marks, the paste of the next replaces instead of adding to it, and the Return after that
  // takes it.
  const pasted = await pressing('ctrl+a', pressing('ctrl+v', pressing('Return', chosen)));
  expect(pasted.filePaths).toEqual([file]);
});

test('a file dialog goes while it asks whether to replace a file, and takes nothing along', async () => {
  const defaultPath = join(await temporaryFolder(), 'there.txt');
  writeFileSync(defaultPath, '');
  const window = desktop.windows.create({ width: 400, height: 300 });
  const close = new AbortController();
  const options = { title: 'Replaced', defaultPath, signal: close.signal };
  const saved = desktop.dialogs.showSaveDialog(options, window);
  const search = ['search', '--onlyvisible', '--name', 'Replaced'];
  // The search prints one window id per line, so the count of numbers is the count of windows;
  // none found counts as 0.
  const shown = () => safely(() => xdotool(...search), '').match(/\d+/g)?.length ?? 0;
  await expect.poll(shown).toBe(1);
  xdotool(...search, 'windowfocus', '--sync', 'key', 'Return');
  // The second window is the question whether to replace the file, which has to go together with
  // the dialog.
  await expect.poll(shown).toBe(2);
  close.abort();
  expect(await saved).toMatchObject({ canceled: true });
  window.destroy();
  await expect.poll(shown).toBe(0);
  // Any answer will do: it shows that the host still runs after both windows were taken away.
  expect(await desktop.clipboard.read()).toBeDefined();
});

test('nobody is asked about a file whose place is not taken', async () => {
  const defaultPath = join(await temporaryFolder(), 'stays.txt');
  writeFileSync(defaultPath, '');
  // The file exists already, yet its path comes back as the answer, because replaces is false.
  const saved = desktop.dialogs.showSaveDialog({ defaultPath, replaces: false });
  expect(await pressing('Return', saved)).toEqual({ canceled: false, filePath: defaultPath });
});

test('what the person has beside their files in other programs stays there', async () => {
  const kept = () => readFileSync(settings, 'utf8');
  await pressing('Escape', desktop.dialogs.showSaveDialog({}));
  // Waits until the dialog has written its own state to the file; before that, finding the places
  // unchanged would prove nothing.
  await expect.poll(kept).toContain('lastVisited');
  expect(kept()).toContain(PLACES);
});

test('a file whose name ends with a date keeps the ending by which it is found again', async () => {
  const folder = desktop.application.folder('temp');
  const filters = [{ name: 'Backup', extensions: ['kelvora-backup'] }];
  const options = { defaultPath: join(folder, 'גיבוי 1.1'), filters };
  const { filePath } = await pressing('Return', desktop.dialogs.showSaveDialog(options));
  // The name seems to end in .1, but that is none of the filter's extensions, so the real one is
  // added and not put in its place.
  expect(filePath).toBe(join(folder, 'גיבוי 1.1.kelvora-backup'));
});

test('a dialog can still be answered once its window takes no input, as below a card', async () => {
  const window = desktop.windows.create({ width: 400, height: 300 });
  const saved = desktop.dialogs.showSaveDialog({ title: 'Copy' }, window);
  await expect.poll(() => xdotool('search', '--onlyvisible', '--name', 'Copy')).not.toBe('');
  // Disabled only once the dialog is seen, so it is an open dialog that has to stay usable.
  window.setEnabled(false);
  expect(await pressing('Escape', saved)).toMatchObject({ canceled: true });
  window.destroy();
});

test('a dialog for a folder that is not there begins in the nearest one, the next one in the chosen', async () => {
  const temp = desktop.application.folder('temp');
  // Neither missing nor too exists, which makes temp the nearest folder that does.
  const asked = { defaultPath: join(temp, 'missing', 'too'), folder: true };
  const chosen = await pressing('Return', desktop.dialogs.showOpenDialog(asked));
  expect(chosen.filePaths).toEqual([temp]);
  // Only a name is given, so the folder of the answer shows where this dialog began.
  const next = await pressing('Return', desktop.dialogs.showSaveDialog({ defaultPath: 'a.txt' }));
  expect(next.filePath).toBe(join(temp, 'a.txt'));
});

test("a file dialog speaks the program's language, also after another was chosen", async () => {
  for (const [language, saveAs] of Object.entries({ he: 'שמירה', ar: 'احفظ', en: 'Save' })) {
    desktop.application.setLanguage(language, NO_WORDS);
    const close = new AbortController();
    const closed = desktop.dialogs.showSaveDialog({ signal: close.signal });
    // The title is the only thing looked at: it must be in the language set just before, for a
    // desktop that has already shown dialogs.
    await expect.poll(() => xdotool('search', '--name', saveAs)).not.toBe('');
    close.abort();
    await closed;
  }
});

test('an open menu stays until the person has chosen, however much the host does meanwhile', async () => {
  const chosen = new Promise<void>(click => desktop.menus.popup([{ label: 'נעילה', click }]));
  const rows = Array.from({ length: 2000 }, (_, row) => ({ label: `${row}` }));
  // Two thousand rows are set and taken away again to keep the host busy while the menu is open.
  desktop.menus.setApplicationMenu(rows);
  desktop.menus.setApplicationMenu(null);
  // Down marks the only row and Return chooses it. Repeated, since the menu may not be there at
  // the first press.
  const timer = setInterval(() => xdotool('key', 'Down', 'Return'), 100);
  await chosen.finally(() => clearInterval(timer));
});

test("the application menu's shortcuts work while a page has the focus", async () => {
  const window = desktop.windows.create({ width: 400, height: 300 });
  await window.page.load('data:text/html,<input autofocus>');
  // The menu is set as the promise is made, so the shortcut exists before the first key is
  // pressed.
  const pressed = new Promise<void>(click =>
    desktop.menus.setApplicationMenu([
      { label: 'קובץ', submenu: [{ label: 'נעילה', accelerator: 'CmdOrCtrl+L', click }] },
    ]),
  );
  await pressing('ctrl+l', pressed);
});

test.skipIf(lacking('wmsystemtray').length > 0)('the tray icon tells of a click', async () => {
  const area = spawn('wmsystemtray');
  onTestFinished(() => void area.kill());
  const pixel =
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==';
  const picture = { parts: [{ png: Buffer.from(pixel, 'base64'), scaleFactor: 1, pixels: 16 }] };
  const clicked = new Promise<void>(resolve =>
    desktop.trays.create(picture, 'Kelvora').on('click', resolve),
  );
  // Clicks the same spot again and again, because the icon takes a moment to appear in the tray's
  // window.
  const timer = setInterval(() => xdotool('mousemove', 20, 20, 'click', 1), 100);
  await clicked.finally(() => clearInterval(timer));
});

test('copied text is there for other programs and for us', async () => {
  const text = { type: 'text/plain', text: 'שלום' };
  await desktop.clipboard.write([text]);
  expect(await desktop.clipboard.read()).toContainEqual(text);
  // Cut in the middle of its last character.
  await desktop.clipboard.write([{ ...text, text: 'ש😀'.slice(0, 2) }]);
  expect(await desktop.clipboard.read()).toContainEqual({ ...text, text: 'ש\ufffd' });
});
