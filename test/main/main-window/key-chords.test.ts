/*
 * Checks who gets a key press in the main window: its page or the program. Each press is put to
 * the program as the host's page.key question, and a yes leaves it with the page. Otherwise the
 * program acts itself, by calling the onReloadWanted listener or by sending the page a message.
 */
import { expect, it, vi } from 'vitest';
import { mainWindowRig } from './rig.ts';

const CTRL = { control: true };
const SHIFT = { shift: true };
const ALT = { alt: true };
const META = { meta: true };
const NONE = { control: false, alt: false, shift: false, meta: false, composing: false };
/**
 * Here key is the character that was typed and code the place of the key on the keyboard, so the
 * two can disagree.
 */
const R = { key: 'r', code: 'KeyR' };
const HEBREW_R = { key: 'ר', code: 'KeyR' };
const ARABIC_P = { key: 'ح', code: 'KeyP' };
const cycle = (reverse: boolean) => ['os:overlay-window-action', { type: 'cycle', reverse }];
const snap = (direction: string) => ['os:overlay-window-action', { type: 'snap', direction }];

// A Latin character decides by itself: R on the O key reloads, and ö on the R key does not. The
// place counts only where the character is from another script, as with the Hebrew and Arabic
// presses.
it.each([
  ['a plain reload is the page’s', { ...R, ...CTRL }, 'page'],
  ['F5 too', { key: 'F5', code: 'F5' }, 'page'],
  ['a fresh reload', { ...R, ...CTRL, ...SHIFT }, 'reload'],
  ['by its place on a Hebrew keyboard', { ...HEBREW_R, ...CTRL, ...SHIFT }, 'reload'],
  ['not with Alt', { ...HEBREW_R, ...CTRL, ...SHIFT, ...ALT }, 'page'],
  ['by its letter on a Latin one', { key: 'R', code: 'KeyO', ...CTRL, ...SHIFT }, 'reload'],
  ['never by its place there', { key: 'ö', code: 'KeyR', ...CTRL, ...SHIFT }, 'page'],
  ['never while a text is composed', { ...HEBREW_R, ...CTRL, ...SHIFT, composing: true }, 'page'],
  ['only a Mac reloads by its own key', { ...R, ...META, ...SHIFT }, 'page'],
  ['printing', { ...ARABIC_P, ...META, ...SHIFT }, ['shortcut', 'print']],
  ['the next window of the page', { key: 'Tab', code: 'Tab', ...ALT }, cycle(false)],
  ['the one before', { key: 'Tab', code: 'Tab', ...ALT, ...SHIFT }, cycle(true)],
  ['not with Ctrl', { key: 'Tab', code: 'Tab', ...ALT, ...CTRL }, 'page'],
  ['to the side', { key: 'ArrowLeft', code: 'ArrowLeft', ...META }, snap('left')],
])('%s', async (_what, press, expected) => {
  const { open, host, told, settle, maker } = await mainWindowRig();
  const window = await open();
  const wanted = vi.fn();
  maker.onReloadWanted(wanted);
  // Opening the window may already have told the page things, so the first message after this
  // count is the one that the press caused.
  const before = told(window).length;
  const isPages = host.question('page.key', { page: window.page.id, ...NONE, ...press });
  await settle();
  const reloads = wanted.mock.calls.length;
  // A reload counts only when the listener was called exactly once.
  const outcome = isPages ? 'page' : reloads === 1 ? 'reload' : told(window)[before];
  expect(outcome).toEqual(expected);
});

it('keeps both reloads from the page while documents are open', async () => {
  const { open, host, settle, maker } = await mainWindowRig({
    editorProtection: {
      // Of these answers, blockManagedEditorHostReload stands for a document that a reload would
      // close.
      hasOpenManagedEditors: () => true,
      askToCloseManagedEditors: async () => null,
      blockManagedEditorHostReload: () => true,
      preserveManagedEditorsBeforeRecovery: () => true,
      endsUnasked: () => false,
      registerManagedEditorHostProtection() {},
    },
  });
  const { id: page } = (await open()).page;
  const wanted = vi.fn();
  maker.onReloadWanted(wanted);
  const asks = (more: object) => host.question('page.key', { page, ...NONE, ...R, ...more });
  // False twice: even the plain reload, which otherwise belongs to the page, is now withheld from
  // it, and the fresh one starts nothing.
  expect([asks(CTRL), asks({ ...CTRL, ...SHIFT })]).toEqual([false, false]);
  await settle();
  expect(wanted).not.toHaveBeenCalled();
});
