import type { Page } from '../../platform/pages.ts';
import { refused } from '../../shared/coded-error.ts';
import {
  isLocalShellLanguage,
  type ShellAnswer,
} from '../../shared/contracts/local-shell-contract.ts';
import { KELVORA_LOCAL } from '../../shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageCall } from '../../shared/contracts/page-bridge/page-call.ts';
import { guarded, guardedAsync } from '../../shared/guarded.ts';
import { backupAnswers } from './backup-answers.ts';
import type { LocalShellCallPorts } from './local-shell-ports.ts';
import { lockWhenIdleAnswers } from './lock-when-idle-answers.ts';
import { mailAfterSignInAnswers } from './mail-after-sign-in-answers.ts';

type Answered = ShellAnswer | Promise<ShellAnswer>;

const DONE: ShellAnswer = Object.freeze({ ok: true });
const NOT_AVAILABLE = refused('LOCAL_SHELL_NOT_AVAILABLE');

/** Answers the workspace page's own calls; the removal takes all of them back. */
export function registerLocalShellIpc(ports: LocalShellCallPorts): () => void {
  const { idleLock, quit, offers, recordWorkspaceLanguage, log } = ports;
  const { channels } = ports.desktop;
  const { backup, browser, lockWhenIdle, mailAfterSignIn, ...calls } = KELVORA_LOCAL;
  const backups = backupAnswers(ports);
  const idleTimes = lockWhenIdleAnswers(ports);
  const mailbox = mailAfterSignInAnswers(ports);

  const answerPage = (call: PageCall, run: (page: Page, ...values: unknown[]) => Answered) =>
    channels.answer(call, async ({ sender }, ...values) => {
      const step = `local-shell ${call.channel}`;
      const answered = await guardedAsync(log, step, () => run(sender, ...values));
      return answered ?? refused('LOCAL_SHELL_FAILED');
    });
  const answer = (call: PageCall, run: (...values: unknown[]) => Answered) =>
    answerPage(call, (_, ...values) => run(...values));

  const removals = [
    answer(calls.lock, async () => {
      await ports.application.lockNow();
      return DONE;
    }),
    answer(calls.signOut, () => {
      log(
        'local-shell sign-out refused: LOCAL_SHELL_NOT_AVAILABLE (the account is disconnected only on its own screen)',
      );
      return NOT_AVAILABLE;
    }),
    answer(calls.quit, () => {
      if (quit === undefined) return NOT_AVAILABLE;
      // The page has its answer before the quit asks the person anything.
      setImmediate(() => guarded(log, `local-shell ${calls.quit.channel}`, quit));
      return DONE;
    }),
    answer(calls.openAccount, async () => ((await ports.openAccount()) ? DONE : NOT_AVAILABLE)),
    answer(browser.clearBrowsingData, async () => ({
      ok: true,
      ...(await ports.clearBrowsingData()),
    })),
    answer(calls.offers.read, () => (offers ? { ok: true, offers: offers() } : NOT_AVAILABLE)),
    answer(backup.estimate, () => NOT_AVAILABLE),
    answer(backup.start, backups.start),
    answerPage(backup.inspect, backups.inspect),
    answer(backup.restore, backups.restore),
    answer(lockWhenIdle.read, idleTimes.read),
    answer(lockWhenIdle.choose, idleTimes.choose),
    answer(mailAfterSignIn.read, mailbox.read),
    answer(mailAfterSignIn.decline, mailbox.decline),

    channels.answer(calls.setShellLanguage, (_, language) => {
      if (!isLocalShellLanguage(language)) {
        log('local-shell set-shell-language ignored: LOCAL_SHELL_LANGUAGE_REFUSED');
        return;
      }
      const recorded = recordWorkspaceLanguage?.(language) ?? Promise.reject();
      recorded.catch(() => log('local-shell set-shell-language: LOCAL_SHELL_LANGUAGE_NOT_KEPT'));
    }),
    channels.answer(calls.idleLock.report, ({ sender }, report) =>
      idleLock?.report(report, sender),
    ),
    channels.answer(calls.idleLock.outcome, ({ sender }, outcome) =>
      idleLock?.outcome(outcome, sender),
    ),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}
