import { ERR_ABORTED } from '../../../platform/page-loads.ts';
import type { NavigationEvent, WantedWindow } from '../../../platform/pages.ts';
import type { Window } from '../../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { PAGE_KINDS } from '../../page-gate/page-kinds.ts';
import { signInWindowTitle } from '../../sign-in-window/sign-in-addresses.ts';
import { signInFailure } from '../../sign-in-window/sign-in-window.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import { canOpenWordAuthDialog, isWordAuthTarget } from './managed-word-editor-policy.ts';

interface EditorSignInPorts {
  readonly desktop: Pick<PageDesktop, 'language' | 'windows'>;
  readonly registry: ViewRegistry;
  readonly isClosing: (record: ViewRecord) => boolean;
  readonly clock: Clock;
}

const WORD_AUTH_DIALOG_LIFETIME_MS = 30 * 60_000;
const SITE_REFUSED = { heading: UI.wordSignInRefused, body: UI.wordSignInRefusedBody };

/** Windows in which a document asks the person to sign in once more; one for each document. */
export function editorSignIns({ desktop, registry, isClosing, clock }: EditorSignInPorts) {
  const dialogs = new Map<ViewRecord, Window>();

  function open(record: ViewRecord, host: Window, wanted: WantedWindow) {
    const { generation } = record;
    const language = desktop.language();
    const title = UI.wordSignInTitle[language];
    // The document may already have a sign-in window that isn't visible yet.
    closeEditorAuthDialog(record);
    const dialog = desktop.windows.create({
      width: 540,
      height: 720,
      minWidth: 360,
      minHeight: 400,
      maxWidth: 1200,
      maxHeight: 1000,
      fullscreenable: false,
      title,
      show: false,
      parent: host,
      page: { rule: PAGE_KINDS.documentSignIn, wantedBy: wanted },
    });
    dialogs.set(record, dialog);

    const isCurrent = () =>
      registry.isRegistered(record) && record.generation === generation && record.visible;
    const showFailure = signInFailure({ window: dialog, language, clock });
    const checkNavigation = (event: NavigationEvent) => {
      if (!isCurrent()) event.preventDefault();
      // The dialog's page rule refuses such a site, for example a company's own sign-in server.
      else if (event.isMainFrame && !PAGE_KINDS.documentSignIn.shows(event.url)) {
        showFailure(SITE_REFUSED);
      }
    };
    dialog.page.on('will-navigate', checkNavigation);
    dialog.page.on('will-redirect', checkNavigation);
    dialog.page.on('did-fail-load', ({ errno }) => errno !== ERR_ABORTED && showFailure());
    let isSeen = false;
    // The document can write into this window while it is empty. So it is shown only with a sign-in
    // page, and closed if it becomes empty again.
    dialog.page.on('did-navigate', url => {
      // Only the page with the reason for a failure has a `data:` URL: no page may navigate to one.
      if (PAGE_KINDS.documentSignIn.shows(url) || url.startsWith('data:')) {
        dialog.setTitle(signInWindowTitle(title, url));
        // While a card blocks the host window, the dialog would appear above the card and might get the PIN.
        if (isSeen || !host.isEnabled()) return;
        dialog.show();
        isSeen = true;
      } else if (isSeen) dialog.destroy();
    });

    const ends = [
      host.on('hide', dialog.destroy),
      host.on('minimize', dialog.destroy),
      clock.after(WORD_AUTH_DIALOG_LIFETIME_MS, dialog.destroy),
    ];
    dialog.on('closed', () => {
      for (const end of ends) end();
      if (dialogs.get(record) === dialog) dialogs.delete(record);
    });
  }

  const closeEditorAuthDialog = (record: ViewRecord) => dialogs.get(record)?.destroy();
  registry.onReleased(closeEditorAuthDialog);

  return Object.freeze({
    /** True: the wanted window is such a sign-in, and was opened or refused. */
    wordEditorDialogHandler(record: ViewRecord, wanted: WantedWindow) {
      const { editor, host, visible, view } = record;
      if (editor === null || !isWordAuthTarget(wanted.url, LOCAL_ORIGIN)) return false;
      const isFree = visible && !isClosing(record) && !dialogs.get(record)?.isVisible();
      const mayOpen = canOpenWordAuthDialog({
        targetUrl: wanted.url,
        // The engine does not say which frame asked.
        referrerUrl: view.page.url(),
        editorUrl: view.page.url(),
        appUrl: LOCAL_ORIGIN,
        sharepointOrigin: editor.sharepointOrigin,
      });
      if (host?.isDestroyed() === false && isFree && mayOpen) open(record, host, wanted);
      return true;
    },
    closeEditorAuthDialog,
  });
}
