import { refused } from '../shared/coded-error.ts';
import {
  HOSTED_OPEN_EXTERNAL_CHANNEL,
  HOSTED_STATEMENT_CHANNEL,
  HOSTED_STATEMENT_PROTOCOL,
} from '../shared/contracts/hosted-statement.ts';
import {
  LOCAL_COPY_PROTOCOL,
  LOCAL_FILES_CHANNELS,
  LOCAL_IDLE_LOCK_PROTOCOL,
  LOCAL_LOCK_WHEN_IDLE_PROTOCOL,
  LOCAL_MAIL_AFTER_SIGN_IN_PROTOCOL,
  LOCAL_OFFERS_PROTOCOL,
  LOCAL_SHELL_CHANNELS,
  LOCAL_SHELL_MESSAGES,
  LOCAL_SHELL_PAGE_ORIGIN,
  LOCAL_SHELL_PROTOCOL,
} from '../shared/contracts/local-shell-contract.ts';
import type { LocalShellBridge } from '../shared/contracts/page-bridge/local-shell-bridge.ts';
import { isSuccess } from './families/closed-answers.ts';
import {
  copyRequest,
  readBackupProgress,
  readLocalLockWhenIdleAnswer,
  readLocalMailAfterSignInAnswer,
  readLocalShellOffersAnswer,
} from './local-shell-answers.ts';
import { type MainSide, readEvent } from './main-side.ts';

/** Null for every page but those of the workspace's own origin. */
export function createLocalShellBridge(
  origin: string,
  { request, send, event }: MainSide,
): LocalShellBridge | null {
  if (origin !== LOCAL_SHELL_PAGE_ORIGIN) return null;
  const ask = <Answer>(read: (answer: unknown) => Answer, channel: string, ...values: unknown[]) =>
    request(channel, ...values)
      .catch(() => refused('LOCAL_SHELL_FAILED'))
      .then(read);
  return {
    protocol: LOCAL_SHELL_PROTOCOL,
    lock: () => request(LOCAL_SHELL_CHANNELS.lock),
    signOut: () => request(LOCAL_SHELL_CHANNELS.signOut),
    quit: () => request(LOCAL_SHELL_CHANNELS.quit),
    openAccount: () => request(LOCAL_SHELL_CHANNELS.openAccount),
    setShellLanguage: language => send(LOCAL_SHELL_MESSAGES.setShellLanguage, textOrNull(language)),
    backup: {
      estimate: () => request(LOCAL_SHELL_CHANNELS.backupEstimate),
      start: () => request(LOCAL_SHELL_CHANNELS.backupStart),
      inspect: () => request(LOCAL_SHELL_CHANNELS.backupInspect),
      restore: () => request(LOCAL_SHELL_CHANNELS.backupRestore),
      onProgress: readEvent(event(LOCAL_SHELL_CHANNELS.backupProgress), readBackupProgress),
    },
    browser: { clearBrowsingData: () => request(LOCAL_SHELL_CHANNELS.clearBrowsingData) },
    files: {
      copyToThisComputerProtocol: LOCAL_COPY_PROTOCOL,
      copyToThisComputer: async input =>
        (await request(LOCAL_FILES_CHANNELS.copyToThisComputer, input)) ?? refused('locked'),
      onCopyProgress: event(LOCAL_FILES_CHANNELS.copyProgress),
      cancelCopy: () => send(LOCAL_FILES_CHANNELS.cancelCopy),
      revealCopied: path => send(LOCAL_FILES_CHANNELS.revealCopied, textOrNull(path)),
      openCopied: async path => ({
        ok: isSuccess(await request(LOCAL_FILES_CHANNELS.openCopied, textOrNull(path))),
      }),
    },
    idleLock: {
      protocol: LOCAL_IDLE_LOCK_PROTOCOL,
      report: report => send(LOCAL_SHELL_MESSAGES.idleLockReport, report),
      outcome: outcome => send(LOCAL_SHELL_MESSAGES.idleLockOutcome, outcome),
    },
    offers: {
      protocol: LOCAL_OFFERS_PROTOCOL,
      read: () => ask(readLocalShellOffersAnswer, LOCAL_SHELL_CHANNELS.offers),
    },
    lockWhenIdle: {
      protocol: LOCAL_LOCK_WHEN_IDLE_PROTOCOL,
      read: () => ask(readLocalLockWhenIdleAnswer, LOCAL_SHELL_CHANNELS.lockWhenIdleRead),
      choose: minutes =>
        ask(
          readLocalLockWhenIdleAnswer,
          LOCAL_SHELL_CHANNELS.lockWhenIdleChoose,
          // Nothing else may pass for null, by which the workspace never locks.
          minutes === null || typeof minutes === 'number' ? minutes : 'refused',
        ),
    },
    mailAfterSignIn: {
      protocol: LOCAL_MAIL_AFTER_SIGN_IN_PROTOCOL,
      read: () => ask(readLocalMailAfterSignInAnswer, LOCAL_SHELL_CHANNELS.mailAfterSignInRead),
      decline: () =>
        ask(readLocalMailAfterSignInAnswer, LOCAL_SHELL_CHANNELS.mailAfterSignInDecline),
    },
    hostedApplication: {
      protocol: HOSTED_STATEMENT_PROTOCOL,
      requestStatement: asked => request(HOSTED_STATEMENT_CHANNEL, copyRequest(asked)),
      openExternal: url => request(HOSTED_OPEN_EXTERNAL_CHANNEL, textOrNull(url)),
    },
  };
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}
