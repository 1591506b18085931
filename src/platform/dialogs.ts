import type { FileFilter } from './protocol.ts';
import type { Window } from './windows.ts';

/** One object that can be wrapped in place: callers read its members at each use and keep no copy. */
export interface Dialogs {
  /** With a window the box is modal to it. */
  showMessageBox(options: MessageBoxOptions, window?: Window): Promise<MessageBoxAnswer>;
  showSaveDialog(options: FileDialogOptions, window?: Window): Promise<SaveAnswer>;
  showOpenDialog(
    options: FileDialogOptions & { readonly folder?: boolean },
    window?: Window,
  ): Promise<OpenAnswer>;
}

export interface MessageBoxOptions {
  readonly type?: 'none' | 'info' | 'error' | 'question' | 'warning';
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons?: readonly string[];
  readonly defaultId?: number;
  /** What Escape, closing and an aborted signal answer. */
  readonly cancelId?: number;
  readonly checkboxLabel?: string;
  readonly checkboxChecked?: boolean;
  readonly signal?: AbortSignal;
}

export interface MessageBoxAnswer {
  readonly response: number;
  readonly checkboxChecked: boolean;
}

export interface FileDialogOptions {
  readonly title?: string;
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
}

export type SaveAnswer =
  | { readonly canceled: true; readonly filePath: '' }
  | { readonly canceled: false; readonly filePath: string };

export interface OpenAnswer {
  readonly canceled: boolean;
  readonly filePaths: readonly string[];
}
