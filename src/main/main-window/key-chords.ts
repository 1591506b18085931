import type { KeyPress } from '../../platform/pages.ts';
import { MAIN_WINDOW_EVENTS } from '../../shared/contracts/workspace-page-channels.ts';
import type { EditorProtection } from '../work-guard/editor-protection.ts';
import type { CurrentWindow } from './current-window.ts';

export interface KeyChordPorts {
  readonly platform: NodeJS.Platform;
  readonly editorProtection: Pick<EditorProtection, 'blockManagedEditorHostReload'>;
  readonly reload: () => void;
}

const SNAP_DIRECTIONS: Readonly<Record<string, string>> = Object.freeze({
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
});

/** The few keys that are the window's own: its page never hears of them. */
export function answerKeyChords({ window, isCurrent }: CurrentWindow, ports: KeyChordPorts): void {
  const { platform, editorProtection } = ports;
  const { page } = window;
  const isBlocked = () => editorProtection.blockManagedEditorHostReload(window);

  async function reloadFresh() {
    await page.session.clearCache().catch(() => {});
    if (isCurrent()) ports.reload();
  }

  /** True: the page does not get the key. */
  function takes(press: KeyPress): boolean {
    const { control, alt, shift, meta } = press;
    const withCommand = (control || meta) && !alt;
    const tell = (channel: string, value: unknown) => {
      page.send(channel, value);
      return true;
    };
    const reloads = press.key === 'F5' || (withCommand && isLetterKeyInput(press, 'r'));
    if (reloads && isBlocked()) return true;
    const commandOfReload = control || (meta && platform === 'darwin');
    if (commandOfReload && shift && !alt && isLetterKeyInput(press, 'r')) {
      void reloadFresh();
      return true;
    }
    if (withCommand && shift && isLetterKeyInput(press, 'p')) {
      return tell(MAIN_WINDOW_EVENTS.shortcut, 'print');
    }
    if (alt && press.key === 'Tab' && !control) {
      return tell(MAIN_WINDOW_EVENTS.overlayWindowAction, { type: 'cycle', reverse: shift });
    }
    const direction = SNAP_DIRECTIONS[press.key];
    if (meta && !alt && !control && platform !== 'darwin' && direction !== undefined) {
      return tell(MAIN_WINDOW_EVENTS.overlayWindowAction, { type: 'snap', direction });
    }
    return false;
  }

  page.setKeyRule(press => !takes(press));
}

/** On a keyboard that types no Latin letters the key counts by its place. */
export function isLetterKeyInput(
  { key, code, alt, composing }: Pick<KeyPress, 'key' | 'code' | 'alt' | 'composing'>,
  letter: string,
): boolean {
  if (key === letter || key === letter.toUpperCase()) return true;
  return (
    key !== '' &&
    !/[\p{Script=Latin}\p{ASCII}]/u.test(key) &&
    !alt &&
    !composing &&
    code === `Key${letter.toUpperCase()}`
  );
}
