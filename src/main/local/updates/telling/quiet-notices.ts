/*
 * Shows an update notice as a silent desktop notification and answers whether it was shown. The
 * words come from the notice and the current language; a click later opens the download page or
 * brings the program forward, depending on the kind.
 */
import type { Notifications } from '../../../../platform/notifications.ts';
import { type Log, succeeds } from '../../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../../shared/interface-language.ts';
import { testBuildTitle } from '../../../../shared/texts/update-texts.ts';
import type { UsableUpdateBuild } from '../feed/update-build.ts';
import { type TellPerson, type UpdateNoticeKind, updateNoticeWords } from './update-notice.ts';

interface QuietNoticePorts {
  readonly notifications: Notifications;
  readonly build: Pick<UsableUpdateBuild, 'test' | 'downloadPage'>;
  readonly language: () => InterfaceLanguage;
  /** Brings the program forward. Without these two a click does nothing. */
  readonly show?: (() => unknown) | undefined;
  readonly openAddress?: ((url: string) => Promise<void>) | undefined;
  readonly log: Log;
}

/** Tells the person of updates without a sound; the desktop keeps each notice until it is answered. */
export function quietNotices({
  notifications,
  build: { test, downloadPage },
  language,
  show,
  openAddress,
  log,
}: QuietNoticePorts): TellPerson {
  async function answerClick(kind: UpdateNoticeKind) {
    // A port that was not given yields undefined, so such a click ends without an error.
    await (NOTICES_THAT_NAME_THE_PAGE.includes(kind) ? openAddress?.(downloadPage) : show?.());
  }

  return async notice => {
    const { kind } = notice;
    // False tells the caller that the person has not seen the notice; nothing is created in that
    // case.
    if (!notifications.supported()) {
      log(`update: notice ${kind} not shown (notifications are not supported here)`);
      return false;
    }
    // Asked again for every notice, so a language changed while the program runs holds from the
    // next one on.
    const spoken = language();
    const { title, body } = updateNoticeWords(notice, spoken, { page: downloadPage });
    const marked = test ? testBuildTitle(title, spoken) : title;
    const shown = notifications.create({ title: marked, body, silent: true });
    // Attached before `show`, so that an early click finds its listener. A failed click is only
    // logged: the answer to the caller depends on `show` alone.
    shown.on('click', async () => {
      if (!(await succeeds(answerClick(kind)))) {
        log('update: a click on a notice could not be answered');
      }
    });
    const isTold = await shown.show();
    log(isTold ? `update: told ${kind}` : `update: notice ${kind} could not be shown`);
    return isTold;
  };
}

const NOTICES_THAT_NAME_THE_PAGE: readonly UpdateNoticeKind[] = [
  'available',
  'install-failed',
  'download-by-hand',
  'installed-withdrawn-download',
];
