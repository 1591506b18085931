/*
 * Sends real key presses to a window under several keyboard layouts and compares what the key rule
 * is asked with what the page hears. The rule records each press in `asked` and refuses one key,
 * while a script in the page keeps its own record in globals. The tests share the page, the
 * records and the layout of the whole display, so they reset what they use. From the arrow tests
 * on, the page is another one, without that script.
 */
import { execFileSync } from 'node:child_process';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import type { KeyPress } from '../../src/shared/key-press.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();
/**
 * `heard` keeps every key event, `press` only the last keydown that is not a bare modifier, in the
 * same shape as a KeyPress. Both are undeclared and so become globals that the tests can read and
 * reset. Default actions of Ctrl and Meta shortcuts are prevented, so that a shortcut does nothing
 * but get recorded.
 */
const PAGE = `<textarea autofocus></textarea><script>
  heard = [];
  onkeydown = onkeyup = event => {
    heard.push(event.type + ' ' + event.code);
    if (event.type === 'keyup' || ['Control', 'Shift', 'Meta', 'Alt'].includes(event.key)) return;
    const { key, code, ctrlKey, altKey, shiftKey, metaKey, isComposing } = event;
    press = { key, code, control: ctrlKey, alt: altKey, shift: shiftKey, meta: metaKey,
      composing: isComposing };
    if (ctrlKey || metaKey) event.preventDefault();
  };
</script>`;
let page: Page;
/**
 * Emptied by setting its length, because the key rule goes on pushing to this same array.
 */
const asked: KeyPress[] = [];
/** By their places, for the letters move. */
const [Q, P, R, V, B, COMMA, F5, LEFT] = [24, 33, 27, 55, 56, 59, 71, 113];

beforeAll(async () => {
  const window = desktop.windows.create({ width: 500, height: 400 });
  page = window.page;
  page.setKeyRule(press => {
    asked.push(press);
    return press.code !== 'KeyP';
  });
  await page.load(`data:text/html,${encodeURIComponent(PAGE)}`);
  const { x, y } = window.bounds();
  // Clicks again on each try, since the window may not be on the screen yet when the first click
  // comes.
  const isFocused = () => {
    xdotool('mousemove', x + 30, y + 30, 'click', 1);
    return page.value('document.hasFocus()');
  };
  await vi.waitUntil(isFocused, { timeout: 60_000 });
});

test.each(['us', 'il', 'il,us', 'ara', 'de'])(
  'a shortcut is asked about as the page hears it, on the layout %s',
  async layout => {
    execFileSync('setxkbmap', [layout]);
    // Numbers are key codes, so `ctrl+24` hits the same physical key on every layout while the
    // letter it gives may change. Four keys with and without Shift, and three more presses, make
    // eleven per layout.
    for (const keys of [
      ...[Q, R, V, COMMA].flatMap(key => [`ctrl+${key}`, `ctrl+shift+${key}`]),
      `super+${LEFT}`,
      `alt+${R}`,
      F5,
    ]) {
      asked.length = 0;
      // Without this the poll below would be content with the press of the round before.
      await page.run('press = null');
      xdotool('key', keys);
      await expect.poll(() => page.value('press')).not.toBeNull();
      // One entry exactly: the rule is asked once per shortcut, not for the modifiers, and with
      // the same key, code and flags as the page got.
      expect(asked).toEqual([await page.value('press')]);
    }
  },
);

test('a page neither sees the press nor the release of a key that it may not have', async () => {
  execFileSync('setxkbmap', ['us']);
  await page.run('heard = []');
  // R comes after the refused key. Once its release is heard, anything the page was to hear of P
  // would already be in the list.
  xdotool('key', `ctrl+${P}`, R);
  await expect.poll(() => page.value('heard.at(-1)')).toBe('keyup KeyR');
  expect(await page.value(`heard.filter(text => text.endsWith('KeyP'))`)).toEqual([]);
});

test('an Arabic key with two letters writes none of them while Ctrl is held', async () => {
  execFileSync('setxkbmap', ['ara']);
  await page.run(`document.querySelector('textarea').value = ''`);
  // A hand holds it a little longer.
  for (const act of [
    ['keydown', 'Control_L'],
    ['key', B],
    ['sleep', 0.3],
    ['keyup', 'Control_L'],
  ])
    xdotool(...act);
  // The same key without Ctrl writes its two letters. The field must hold just these, so the press
  // with Ctrl added nothing.
  xdotool('key', B);
  await expect.poll(() => page.value(`document.querySelector('textarea').value`)).toBe('لا');
  // The layout belongs to the display and not to the page, so the next test would type Arabic
  // without this.
  execFileSync('setxkbmap', ['us']);
});

test('plain writing is never asked about', async () => {
  asked.length = 0;
  await page.run(`document.querySelector('textarea').value = ''`);
  xdotool('type', 'Say "Hi" 5x');
  xdotool('key', 'BackSpace', 'Return', 'z');
  const text = () => page.value(`document.querySelector('textarea').value`);
  // BackSpace takes away the x, Return breaks the line and z follows, which shows that the editing
  // keys worked too.
  await expect.poll(text).toBe('Say "Hi" 5\nz');
  expect(asked).toEqual([]);
});

/**
 * A srcdoc frame shares its parent's origin, so the test can reach the editable body inside it.
 */
const TEXTS = '<textarea></textarea><iframe srcdoc="<body contenteditable>"></iframe>';

test.each([
  ['Right', 'one two three', 'one three'],
  ['Left', 'אחת שתיים שלוש', 'אחת שלוש'],
  ['Left', 'واحد اثنان ثلاثة', 'واحد ثلاثة'],
  ['Left', 'אחת two שלוש', 'אחת שלוש'],
])('Ctrl and the arrow to the %s go on in "%s", also in a frame', async (way, text, left) => {
  await page.load(`data:text/html;charset=utf-8,${encodeURIComponent(TEXTS)}`);
  for (const place of ["document.querySelector('textarea')", 'frames[0].document.body']) {
    // A textarea has a `value`; the body of the frame has none, so its text is read instead.
    const written = () => page.value('field.value ?? field.textContent');
    // With `dir` set to auto the first letter with a direction decides, so the text that mixes
    // Hebrew and English runs from right to left and Left goes on in it.
    await page.run(`field = ${place}; field.dir = 'auto'; field.focus();
      field.ownerDocument.execCommand('insertText', false, ${JSON.stringify(text)})`);
    await expect.poll(written).toBe(text);
    // From the start it goes one word on, selects the next and deletes it: 'one two three' becomes
    // 'one three'. Were the arrow to go back instead, the caret would stay at the start and
    // nothing would be deleted.
    xdotool('key', 'ctrl+Home', `ctrl+${way}`, `ctrl+shift+${way}`, 'Delete');
    await expect.poll(written).toBe(left);
  }
});

test('a letter pressed with Alt is not written, a sign with AltGr is', async () => {
  execFileSync('setxkbmap', ['de']);
  // The test before left the focus inside the frame, so the textarea has to take it back.
  await page.run(
    `document.querySelector('textarea').value = ''; document.querySelector('textarea').focus()`,
  );
  xdotool('key', `alt+${Q}`, `ISO_Level3_Shift+${Q}`, 'a');
  await expect.poll(() => page.value(`document.querySelector('textarea').value`)).toBe('@a');
  execFileSync('setxkbmap', ['us']);
});
