import { isLetterKeyInput, type KeyPress } from './key-press.ts';

/** What a key does with the tab of the browser that the person works in. */
export type BrowserAct =
  | ('find' | 'find-next' | 'find-previous' | 'address' | 'print' | 'stop')
  | ('reload' | 'reload-fresh' | 'back' | 'forward')
  | ('larger' | 'smaller' | 'normal-size' | 'menu')
  | TabAct;
type TabAct = 'new-tab' | 'close-tab' | 'reopen-tab' | 'next-tab' | 'previous-tab';

/** Each with what it does without Shift and with it; null: nothing. */
type Acts = readonly [plain: BrowserAct | null, shifted: BrowserAct | null];

/** With Ctrl, or with the key that a Mac has in its place. */
const LETTERS: Readonly<Record<string, Acts>> = {
  f: ['find', null],
  g: ['find-next', 'find-previous'],
  l: ['address', null],
  p: ['print', 'print'],
  r: ['reload', 'reload-fresh'],
  t: ['new-tab', 'reopen-tab'],
  w: ['close-tab', null],
};
const NEXT: Acts = ['next-tab', 'previous-tab'];
const WITH_CONTROL: Readonly<Record<string, Acts>> = {
  ...{ '+': ['larger', 'larger'], '=': ['larger', 'larger'] },
  ...{ '-': ['smaller', 'smaller'], _: ['smaller', 'smaller'] },
  ...{ '0': ['normal-size', null], '٠': ['normal-size', null] },
  ...{ Tab: NEXT, PageDown: ['next-tab', null], PageUp: ['previous-tab', null] },
  F4: ['close-tab', null],
  F5: ['reload-fresh', 'reload-fresh'],
};
const WITH_ALT: Readonly<Record<string, Acts>> = {
  ArrowLeft: ['back', null],
  ArrowRight: ['forward', null],
};
const ALONE: Readonly<Record<string, Acts>> = {
  F3: ['find-next', 'find-previous'],
  F5: ['reload', 'reload-fresh'],
  F6: ['address', null],
  F10: ['menu', null],
  Escape: ['stop', null],
};

/** Null: the key is none of the browser's. */
export function browserActOf(press: KeyPress): BrowserAct | null {
  const { key, alt, shift } = press;
  const isCommand = press.control || press.meta;
  const [plain, shifted] = actsOf() ?? [null, null];
  return shift ? shifted : plain;

  function actsOf(): Acts | undefined {
    if (isCommand && alt) return undefined;
    if (alt) return isLetterKeyInput({ ...press, alt: false }, 'd') ? LETTERS.l : WITH_ALT[key];
    if (!isCommand) return ALONE[key];
    // The Hebrew keyboard types no letter there, and no Latin one this sign.
    if (key === "'" && press.code === 'KeyW') return LETTERS.w;
    const letter = Object.keys(LETTERS).find(letter => isLetterKeyInput(press, letter));
    return letter === undefined ? WITH_CONTROL[key] : LETTERS[letter];
  }
}

const TAB_ACTS: ReadonlySet<BrowserAct | null> = new Set<TabAct>([
  ...(['new-tab', 'close-tab', 'reopen-tab', 'next-tab', 'previous-tab'] as const),
]);

/** As in every browser, no page may keep these for itself: the person could not leave it. */
export function isAlwaysBrowsers(act: BrowserAct | null): boolean {
  return TAB_ACTS.has(act);
}
