import type { Window } from '../../platform/windows.ts';
import { UI } from '../../shared/texts/window-texts.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';

export type EditorProtection = ReturnType<typeof createEditorProtection>;

type CloseEditors = () => Promise<boolean>;

interface EditorHostHooks {
  hasEditors(host: Window): boolean;
  /** Moves them to windows of their own; false: they stay where they were. */
  recoverEditors(host: Window): boolean;
  askToCloseEditors(): Promise<CloseEditors | null>;
  hasAnyEditors(): boolean;
}

const NO_EDITORS: EditorHostHooks = Object.freeze({
  hasEditors: () => false,
  recoverEditors: () => true,
  askToCloseEditors: async () => async () => true,
  hasAnyEditors: () => false,
});

/** Keeps documents that are open in a window beside its page from going with the page. */
export function createEditorProtection(
  { dialogs, ...desktop }: Pick<PageDesktop, 'dialogs' | 'language'>,
  endsUnasked = () => false,
) {
  let hooks = NO_EDITORS;
  /** The windows above which the notice stands now. */
  const told = new WeakSet<Window>();

  async function tellWhy(host: Window) {
    if (told.has(host)) return;
    told.add(host);
    const language = desktop.language();
    await dialogs
      .showMessageBox(
        {
          type: 'info',
          title: UI.wordOpenTitle[language],
          message: UI.wordOpenMessage[language],
          detail: UI.wordOpenDetail[language],
          buttons: [UI.wordKeepEditing[language]],
          defaultId: 0,
          cancelId: 0,
        },
        host,
      )
      .catch(() => {});
    told.delete(host);
  }

  return Object.freeze({
    hasOpenManagedEditors: () => hooks.hasAnyEditors(),
    /**
     * Before a quit, asks the person about one after the other, in every window. Answers what closes
     * them, and is itself false when one stays after all. Null: one stays open, and so do all.
     */
    askToCloseManagedEditors: () => hooks.askToCloseEditors(),
    /** True: the page must not be loaded anew, as the person is told. */
    blockManagedEditorHostReload(host: Window) {
      if (!hooks.hasEditors(host)) return false;
      void tellWhy(host);
      return true;
    },
    /** False: the lost page must not be replaced, since a document would go with it. */
    preserveManagedEditorsBeforeRecovery: (host: Window) =>
      !hooks.hasEditors(host) || hooks.recoverEditors(host),
    /** Everything ends now: no document may hold it up with a question. */
    endsUnasked,
    /** Until whoever holds the documents says so, there are none. */
    registerManagedEditorHostProtection(next: EditorHostHooks) {
      hooks = next;
    },
  });
}
