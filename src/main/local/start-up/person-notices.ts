/*
 * Turns three events into silent system notices: a lost account connection, a card that waits, and
 * a window closed while the program runs on. All go through one helper, which logs a given line
 * when the notice could not be shown. The callers wait for nothing; only the notice about closing
 * uses the result, to remember that it was said.
 */
import type { Desktop } from '../../../platform/desktop.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { singleFlight } from '../../../shared/queues.ts';
import { sentenceFor } from '../../../shared/texts/sentence-for.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { ConnectionLossReason } from '../access/access-snapshot.ts';
import type { LocalShellSettings } from '../preferences/local-shell-settings.ts';

interface PersonNoticePorts {
  readonly desktop: Pick<Desktop, 'application' | 'notifications'>;
  readonly preferences: Pick<LocalShellSettings, 'closeNoticeSaid' | 'recordCloseNoticeSaid'>;
  /**
   * A function, so that each notice is worded in the language that holds when it is sent.
   */
  readonly language: () => InterfaceLanguage;
  /** The person pressed the notice about the account. */
  readonly showAccount: () => void;
  readonly bringToFront: () => void;
  readonly log: Log;
}

export type PersonNotices = ReturnType<typeof personNotices>;

/** What the person is told beside the windows, of things that nobody here asked for. */
export function personNotices(ports: PersonNoticePorts) {
  const { desktop, preferences, language, log } = ports;
  const { notifications, application: app } = desktop;

  // Answers whether the notice was really shown. Where the system supports none, it answers false
  // without logging; the failure line is written only when showing was tried and did not succeed.
  // The click listener is attached before showing, so no early click is lost.
  async function notify(body: string, failure: string, onClick = () => {}): Promise<boolean> {
    if (!notifications.supported()) return false;
    const title = UI.productName[language()];
    const notice = notifications.create({ title, body, silent: true });
    notice.on('click', onClick);
    const isShown = await notice.show();
    if (!isShown) log(failure);
    return isShown;
  }

  const tellStillRunning = singleFlight(async () => {
    if (preferences.closeNoticeSaid()) return;
    const words = app.platform === 'darwin' ? UI.stillRunningNoticeMac : UI.stillRunningNotice;
    const isSaid = await notify(
      words[language()],
      'the first close of the window could not be said: LOCAL_CLOSE_NOTICE_FAILED',
    );
    // Recorded only after it was shown: a failed notice leaves the mark unset, and the next close
    // tries again.
    if (isSaid) await preferences.recordCloseNoticeSaid();
  });

  return Object.freeze({
    tellConnectionLost(reason: ConnectionLossReason) {
      log(`the connection to the Vimra account was lost: ${reason}`);
      void notify(
        lossSentence(reason, language()),
        'the loss of the connection could not be said: LOCAL_CONNECTION_NOTICE_FAILED',
        ports.showAccount,
      );
    },
    /** A card would lie over what the person does now. */
    tellCardWaits() {
      void notify(
        UI.cardWaitsNotice[language()],
        'a card that waits could not be told of: LOCAL_CARD_NOTICE_FAILED',
        ports.bringToFront,
      );
    },
    /** Once ever: afterwards the person knows where the program is. */
    tellStillRunning: () => void tellStillRunning(),
  });
}

/**
 * Two reasons have wording of their own; any other is passed on as a code to the shared sentences.
 */
function lossSentence(reason: ConnectionLossReason, language: InterfaceLanguage): string {
  if (reason === 'device-removed') return UI.computerRemovedNotice[language];
  if (reason === 'sign-in-needed') return UI.connectionLostNotice[language];
  return sentenceFor(reason, language);
}
