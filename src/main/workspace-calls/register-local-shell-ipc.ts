/*
 * Registers the answers to the workspace page's calls and hands each on to a port of the shell.
 * Most calls run through one guarded wrapper that turns a missing result into a coded refusal; the
 * language and idle-lock calls go to the channel directly. Ports that are left out lead to a
 * refusal, a log line or silence, depending on the call. Backup and restore share one busy flag
 * for each registration and start only after their answer has been returned, while the idle time
 * and the mailbox are read again after each accepted change.
 */
import type { Page } from '../../platform/pages.ts';
import { refused } from '../../shared/coded-error.ts';
import {
  type ClearedBrowsingData,
  isLocalShellLanguage,
  isLockWhenIdleMinutes,
  isShownMaskedAddress,
  LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES,
  type LocalBackupInspectAnswer,
  type LocalLockWhenIdleAnswer,
  type LocalMailAfterSignInAnswer,
  type LocalShellOffers,
  MAIL_AFTER_SIGN_IN_PROVIDERS,
  type ShellAnswer,
} from '../../shared/contracts/local-shell-contract.ts';
import { KELVORA_LOCAL } from '../../shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageCall } from '../../shared/contracts/page-bridge/page-call.ts';
import { guarded, guardedAsync, type Log, safely } from '../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import { together } from '../../shared/queues.ts';
import { oneOf, readMembers } from '../../shared/strict-read.ts';
import type { IdleLockHold } from '../idle-lock/idle-lock-hold.ts';
import type { LocalApplication } from '../local/application/local-application.ts';
import type { BackupRestoreChoice } from '../local/menus/backup-flows.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import { tellPage } from '../utils/tell-page.ts';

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

  // Hands the sending page to `run`; `answer` below drops it for calls that need only their
  // values.
  const answerPage = (call: PageCall, run: (page: Page, ...values: unknown[]) => Answered) =>
    channels.answer(call, async ({ sender }, ...values) => {
      const step = `local-shell ${call.channel}`;
      const answered = await guardedAsync(log, step, () => run(sender, ...values));
      // An outcome of null or undefined becomes LOCAL_SHELL_FAILED, so that the page still gets a
      // coded answer.
      return answered ?? refused('LOCAL_SHELL_FAILED');
    });
  const answer = (call: PageCall, run: (...values: unknown[]) => Answered) =>
    answerPage(call, (_, ...values) => run(...values));

  // Each entry is one registration; their combined removal is what the caller gets back.
  return together([
    answer(calls.lock, async () => {
      // Awaited, so that the page hears `ok` only once the lock call has resolved.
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
      // A missing port gives a rejected promise, so it ends in the same log line as a recording
      // that failed. The handler does not wait for either, and the page is not told.
      const recorded = recordWorkspaceLanguage?.(language) ?? Promise.reject();
      recorded.catch(() => log('local-shell set-shell-language: LOCAL_SHELL_LANGUAGE_NOT_KEPT'));
    }),
    channels.answer(calls.idleLock.report, ({ sender }, report) =>
      idleLock?.report(report, sender),
    ),
    channels.answer(calls.idleLock.outcome, ({ sender }, outcome) =>
      idleLock?.outcome(outcome, sender),
    ),
  ]);
}

/**
 * One check for each member of an offer, applied by `readMembers` before the offer goes to the
 * page.
 */
const OFFER = {
  provider: oneOf(MAIL_AFTER_SIGN_IN_PROVIDERS),
  shownAddress: isShownMaskedAddress,
};

/** The mailbox that the person may connect after their first sign-in. */
function mailAfterSignInAnswers({
  mailAfterSignIn: port,
}: Pick<LocalShellCallPorts, 'mailAfterSignIn'>) {
  const read = (): LocalMailAfterSignInAnswer =>
    port === undefined ? NOT_AVAILABLE : { ok: true, offer: readMembers(port.offer(), OFFER) };
  return {
    read,
    decline() {
      // What the port returns is neither used nor awaited; the read that follows makes the answer.
      port?.decline();
      return read();
    },
  };
}

/** After which time the workspace locks itself, read and chosen by its page. */
function lockWhenIdleAnswers({
  lockWhenIdle: port,
  log,
}: Pick<LocalShellCallPorts, 'lockWhenIdle' | 'log'>) {
  function read(): LocalLockWhenIdleAnswer {
    if (port === undefined) return NOT_AVAILABLE;
    // Duplicates go before the cut, so that they take no place from another choice: if the filter
    // accepts 5 and 15, then [5, 5, 15] becomes [5, 15]. With a current time of 15 the page gets
    // 15, with 30 it gets null.
    const choices = [...new Set(port.choices)]
      .filter(isLockWhenIdleMinutes)
      .slice(0, LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES);
    const current = port.current();
    return { ok: true, minutes: choices.find(minutes => minutes === current) ?? null, choices };
  }

  return {
    read,
    async choose(...values: readonly unknown[]): Promise<LocalLockWhenIdleAnswer> {
      const offered = read();
      if (port === undefined || !offered.ok) return offered;
      const isOffered = oneOf([null, ...offered.choices]);
      const [minutes] = values;
      // The number of values counts as well as the value itself: a call with none is refused and
      // not taken as null, and 15 together with 30 is refused even if both are offered.
      if (values.length !== 1 || !isOffered(minutes)) {
        log('local-shell lock-when-idle refused: LOCAL_SHELL_LOCK_TIME_REFUSED');
        return refused('LOCAL_SHELL_FAILED');
      }
      await port.choose(minutes);
      return read();
    },
  };
}

const BUSY = refused('LOCAL_SHELL_BUSY');
const CANCELLED = refused('LOCAL_SHELL_CANCELLED');

/** A backup or a restore that the page asks for; its steps and its end are told by the shell's cards. */
function backupAnswers(ports: LocalShellCallPorts) {
  const { application, log } = ports;
  /** From the moment one is accepted until it has ended. */
  let backupRunning = false;

  /** All pages close for it, the calling one too, which therefore gets its answer first. */
  function begin(word: 'backup' | 'restore', run: () => Promise<void>): ShellAnswer {
    // Another one may have been accepted while the person chose.
    if (backupRunning) return BUSY;
    // Set before the run is put off, since a second request could otherwise be accepted between
    // this answer and the start of the run.
    backupRunning = true;
    setImmediate(async () => {
      // The flag is cleared only after this await, so the guard has to resolve for a failed run
      // too; otherwise every later start and restore would be answered BUSY.
      await guardedAsync(log, `local-shell ${word}`, run);
      backupRunning = false;
    });
    // Says only that the run was accepted; a failure later on is not part of this answer.
    return DONE;
  }

  return {
    async start(): Promise<ShellAnswer> {
      // Asked before the chooser opens, so that the person does not pick a destination for
      // nothing.
      if (backupRunning) return BUSY;
      const path = await ports.chooseBackupDestination();
      // An empty path counts as cancelled, like null.
      return path ? begin('backup', () => application.backUp(path)) : CANCELLED;
    },
    async inspect(page: Pick<Page, 'send'>): Promise<LocalBackupInspectAnswer> {
      const path = await ports.chooseBackupToRestore();
      if (!path) return CANCELLED;
      // It may take minutes from here on.
      const begun = { operation: 'restore', step: 'checking' } as const;
      // A page that cannot be told must not stop the check, hence the guard around the message.
      safely(() => tellPage(page, KELVORA_LOCAL.backup.onProgress, begun), undefined);
      return { ok: true, ...(await application.checkBackup(path)) };
    },
    async restore(): Promise<ShellAnswer> {
      // Comes ahead of the busy flag: without this chooser the answer is NOT_AVAILABLE even while
      // a backup runs.
      if (ports.chooseConfirmedBackupToRestore === undefined) return NOT_AVAILABLE;
      if (backupRunning) return BUSY;
      const chosen = await ports.chooseConfirmedBackupToRestore();
      if (chosen.kind === 'cancelled') return CANCELLED;
      // A choice without a path is treated as a refusal, so that `application.restore` gets no
      // empty one.
      if (chosen.kind === 'refused' || !chosen.path) return refused('LOCAL_SHELL_FAILED');
      return begin('restore', () => application.restore(chosen.path));
    },
  };
}

/** What the answers to the workspace page's own calls are made of; a call without its port is not offered. */
export interface LocalShellCallPorts {
  readonly desktop: Pick<PageDesktop, 'channels'>;
  readonly application: Pick<LocalApplication, 'lockNow' | 'backUp' | 'checkBackup' | 'restore'>;
  /** Null: the person cancelled. */
  readonly chooseBackupDestination: () => Promise<string | null>;
  /**
   * Serves the inspection alone; its path is not kept for a restore, which asks through its own
   * chooser.
   */
  readonly chooseBackupToRestore: () => Promise<string | null>;
  readonly chooseConfirmedBackupToRestore?: (() => Promise<BackupRestoreChoice>) | undefined;
  /** False: the account screens cannot open now. */
  readonly openAccount: () => boolean | Promise<boolean>;
  readonly clearBrowsingData: () => Promise<ClearedBrowsingData>;
  readonly recordWorkspaceLanguage?: ((language: InterfaceLanguage) => Promise<void>) | undefined;
  /**
   * Without it, reports and outcomes from the page are dropped without a log line.
   */
  readonly idleLock?: Pick<IdleLockHold, 'report' | 'outcome'> | undefined;
  /** The person's quit, with its questions. */
  readonly quit?: (() => void) | undefined;
  readonly offers?: (() => LocalShellOffers) | undefined;
  readonly lockWhenIdle?: LockWhenIdle | undefined;
  readonly mailAfterSignIn?: MailAfterSignInOffer | undefined;
  readonly log: Log;
}

interface LockWhenIdle {
  /**
   * The order matters if there are more than the limit, as the first valid ones are kept.
   */
  readonly choices: readonly number[];
  current(): number | null;
  /**
   * `current` has to give the new time once this resolves, because the page is answered from it
   * right afterwards.
   */
  choose(minutes: number | null): Promise<void>;
}

interface MailAfterSignInOffer {
  offer(): { readonly provider: string; readonly shownAddress: string | null } | null;
  /**
   * Has to take effect before it returns, as `offer` is read again at once.
   */
  decline(): unknown;
}
