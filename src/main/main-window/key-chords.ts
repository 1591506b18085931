/*
 * Decides for each key press whether the window acts on it or its page gets it. The rule set on
 * the page runs the checks in order: a blocked reload, a reload with a cleared cache, print, then
 * the overlay chords. What none of them claims goes on to the page, an unblocked F5 included.
 */
import {
  navigation,
  type OverlayWindowAction,
} from '../../shared/contracts/page-bridge/shell-families.ts';
import { isLetterKeyInput, type KeyPress } from '../../shared/key-press.ts';
import { tellPage } from '../utils/tell-page.ts';
import type { EditorProtection } from '../work-guard/editor-protection.ts';
import type { CurrentWindow } from './current-window.ts';

interface KeyChordPorts {
  readonly platform: NodeJS.Platform;
  readonly editorProtection: Pick<EditorProtection, 'blockManagedEditorHostReload'>;
  readonly reload: () => void;
}

/** The few keys that are the window's own: its page never hears of them. */
export function answerKeyChords({ window, isCurrent }: CurrentWindow, ports: KeyChordPorts): void {
  const { platform, editorProtection } = ports;
  const { page } = window;
  const isBlocked = () => editorProtection.blockManagedEditorHostReload(window);

  async function reloadFresh() {
    // A cache that can't be cleared doesn't stop the reload; the window may have been replaced
    // during the wait, hence the check after it.
    await page.session.clearCache().catch(() => {});
    if (isCurrent()) ports.reload();
  }

  /** True: the page does not get the key. */
  function takes(press: KeyPress): boolean {
    const { control, alt, shift, meta } = press;
    const withCommand = (control || meta) && !alt;
    const reloads = press.key === 'F5' || (withCommand && isLetterKeyInput(press, 'r'));
    // Must come before the reload below, or Ctrl+Shift+R would get past the block. The protection
    // is asked only when the press is a reload.
    if (reloads && isBlocked()) return true;
    // Meta counts here only on a Mac: elsewhere Meta+Shift+R goes to the page unless reloads are
    // blocked.
    const commandOfReload = control || (meta && platform === 'darwin');
    if (commandOfReload && shift && !alt && isLetterKeyInput(press, 'r')) {
      void reloadFresh();
      return true;
    }
    if (withCommand && shift && isLetterKeyInput(press, 'p')) {
      tellPage(page, navigation.onShortcut, 'print');
      return true;
    }
    const action = overlayActionOf(press, platform);
    if (action !== null) tellPage(page, navigation.onOverlayWindowAction, action);
    return action !== null;
  }

  page.setKeyRule(press => !takes(press));
}

const SNAP_DIRECTIONS: Readonly<Record<string, 'left' | 'right' | 'up' | 'down'>> = Object.freeze({
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
});

/** What the key does with the windows that the page draws inside itself; null: nothing. */
export function overlayActionOf(
  { key, control, alt, shift, meta }: KeyPress,
  platform: NodeJS.Platform,
): OverlayWindowAction | null {
  // Alt+Shift+Tab gives reverse: true.
  if (alt && key === 'Tab' && !control) return { type: 'cycle', reverse: shift };
  const direction = SNAP_DIRECTIONS[key];
  const isSnap = meta && !alt && !control && platform !== 'darwin';
  // Shift doesn't matter: Meta+Shift+ArrowLeft still snaps left, but on a Mac it yields null and
  // reaches the page.
  return isSnap && direction !== undefined ? { type: 'snap', direction } : null;
}
