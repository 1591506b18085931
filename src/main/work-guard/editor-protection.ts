import type { Window } from '../../platform/windows.ts';

/** Keeps documents that are open in a window beside its page from going with the page. */
export interface EditorProtection {
  hasOpenManagedEditors(): boolean;
  /** True: the page must not be loaded anew, as the person is told. */
  blockManagedEditorHostReload(host: Window): boolean;
  /** False: the lost page must not be replaced, since a document would go with it. */
  preserveManagedEditorsBeforeRecovery(host: Window): boolean;
  /** Until whoever holds the documents says so, there are none. */
  registerManagedEditorHostProtection(hooks: EditorHostHooks): void;
}

/** Each is asked about one window; without one `closeEditors` means all of them. */
export interface EditorHostHooks {
  hasEditors(host: Window): boolean;
  /** Moves them to windows of their own; false: they stay where they were. */
  recoverEditors(host: Window): boolean;
  /** Asks the person; false: one stays open. */
  closeEditors(host?: Window): Promise<boolean>;
  hasAnyEditors(): boolean;
}
