/*
 * Shows message, save and open dialogs through the host and turns its raw answers into results
 * that callers can use without null checks. The three methods fill in defaults and go through one
 * inner function, which numbers the dialog, ties it to an optional window and lets an abort signal
 * close it. The counter behind those numbers is shared by the dialogs of one `createDialogs` call,
 * so a close request names exactly one of them. A host call that rejects also rejects the method
 * that made it.
 */
import type { Arguments, Host } from './host.ts';
import type { FileFilter } from './protocol/records.ts';
import type { Window } from './windows.ts';

export type Dialogs = ReturnType<typeof createDialogs>;

export interface MessageBoxOptions {
  readonly type?: 'none' | 'info' | 'error' | 'question' | 'warning';
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons?: readonly string[];
  readonly defaultId?: number;
  /** What Escape, closing and an aborted signal answer: never the button that says yes. */
  readonly cancelId: number;
  readonly checkboxLabel?: string;
  readonly signal?: AbortSignal;
}

export interface FileDialogOptions {
  readonly title?: string;
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
  /** Closes the dialog as cancelled. */
  readonly signal?: AbortSignal;
}

interface SaveDialogOptions extends FileDialogOptions {
  /** False: nothing is saved in a file's place, and nobody is asked whether it may be. */
  readonly replaces?: boolean;
}

export type SaveAnswer =
  | { readonly canceled: true; readonly filePath: '' }
  | { readonly canceled: false; readonly filePath: string };

export interface OpenAnswer {
  readonly canceled: boolean;
  readonly filePaths: readonly string[];
}

type Shown = 'dialog.message' | 'dialog.save' | 'dialog.open';

export function createDialogs(host: Host) {
  let lastDialog = 0;

  /** Null: the signal had aborted before anything was shown. */
  async function show<Op extends Shown>(
    op: Op,
    args: Omit<Arguments<Op>, 'dialog' | 'window'>,
    window: Window | undefined,
    signal: AbortSignal | undefined,
  ) {
    // A signal that has already aborted does not fire `abort` again, so a listener added now would
    // never close the dialog.
    if (signal?.aborted) return null;
    lastDialog += 1;
    const dialog = lastDialog;
    // This only asks for closing: `show` goes on waiting until the host settles the pending call,
    // and that outcome is what the caller gets.
    const close = () => host.tell('dialog.close', { dialog });
    signal?.addEventListener('abort', close, { once: true });
    try {
      const all = { dialog, window: window?.id ?? null, ...args };
      return await host.call(op, all as Arguments<Op>);
    } finally {
      // A signal may outlive its dialog; if the listener stayed, a later abort would ask the host
      // to close a number already done with.
      signal?.removeEventListener('abort', close);
    }
  }

  return Object.freeze({
    /** With a window the box is modal to it. */
    async showMessageBox(options: MessageBoxOptions, window?: Window) {
      const { title = '', message, detail = '', buttons = ['OK'], signal } = options;
      const answer = await show(
        'dialog.message',
        {
          icon: options.type ?? 'none',
          title,
          message,
          detail,
          buttons,
          defaultButton: options.defaultId ?? 0,
          checkbox: options.checkboxLabel || null,
          rightToLeft: isRightToLeft(message),
        },
        window,
        signal,
      );
      // With `cancelId` 1, a `button` of -1 or a null answer gives `response` 1, while `button` 0
      // stays 0.
      return Object.freeze({
        response: answer === null || answer.button < 0 ? options.cancelId : answer.button,
        checkboxChecked: answer?.checked ?? false,
      });
    },
    async showSaveDialog(options: SaveDialogOptions, window?: Window): Promise<SaveAnswer> {
      const { title = '', defaultPath: path = '', filters = [], replaces = true, signal } = options;
      const asked = { title, path, filters, replaces };
      const filePath = await show('dialog.save', asked, window, signal);
      return filePath === null ? { canceled: true, filePath: '' } : { canceled: false, filePath };
    },
    async showOpenDialog(
      options: FileDialogOptions & { readonly folder?: boolean },
      window?: Window,
    ): Promise<OpenAnswer> {
      const { title = '', defaultPath: path = '', filters = [], signal } = options;
      const what = options.folder ? 'folder' : 'file';
      const chosen = await show('dialog.open', { title, path, filters, what }, window, signal);
      // The host gives one path or null, so the list holds one entry or none.
      return { canceled: chosen === null, filePaths: chosen === null ? [] : [chosen] };
    },
  });
}

/** By its first letter, or a mark that was set before it on purpose. */
function isRightToLeft(text: string): boolean {
  // Digits, spaces and punctuation are passed over, so `42 files` is judged by its `f`. Without a
  // letter or mark `first` is empty, which counts as left to right.
  const [first = ''] = /[\p{L}\u200E\u200F]/u.exec(text) ?? [];
  return /[\u200F\p{Script=Hebrew}\p{Script=Arabic}]/u.test(first);
}
