import { codedError } from '../../shared/coded-error.ts';

const SHELL_PROFILE_MESSAGES = Object.freeze({
  LOCAL_PAGE_WINDOW_WHILE_LOCKED:
    'No window that shows a Local page is made while the workspace is locked, or before it is first opened.',
  LOCAL_STORE_OPTIONS_DIFFER:
    'A settings file of the shared modules is opened once per run, with one set of options; a second opening asked for other options.',
});

/** What the doors to the desktop refuse. */
export class LocalShellProfileError extends codedError(
  'LocalShellProfileError',
  SHELL_PROFILE_MESSAGES,
) {
  /** Who refused, and never a value from outside. */
  readonly detail: string | null;

  constructor(code: keyof typeof SHELL_PROFILE_MESSAGES, detail: string | null = null) {
    super(code);
    this.detail = detail;
  }
}
