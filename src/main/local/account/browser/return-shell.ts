import { safely } from '../../../../shared/guarded.ts';
import {
  type InterfaceLanguage,
  isInterfaceLanguage,
} from '../../../../shared/interface-language.ts';

/** What a return needs of the application's windows. */
interface ReturnShell {
  readonly language: () => unknown;
  /** The person's part in the browser is done: the application comes forward. */
  readonly accepted: () => void;
}

let current: ReturnShell | null = null;

/** Given once at the start; a listener keeps the one it was opened under. */
export function setLoopbackReturnShell(shell: ReturnShell): void {
  current = shell;
}

export function loopbackReturnShell(): ReturnShell | null {
  return current;
}

export function currentShellLanguage(): InterfaceLanguage | null {
  const language = safely(() => current?.language(), null);
  return isInterfaceLanguage(language) ? language : null;
}
