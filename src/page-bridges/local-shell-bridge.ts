import { refused } from '../shared/coded-error.ts';
import { LOCAL_SHELL_PAGE_ORIGIN } from '../shared/contracts/local-shell-contract.ts';
import {
  KELVORA_LOCAL,
  type LocalShellBridge,
} from '../shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageCall } from '../shared/contracts/page-bridge/page-call.ts';
import { bridgeOf } from './bridge-of.ts';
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
export function createLocalShellBridge(origin: string, main: MainSide): LocalShellBridge | null {
  if (origin !== LOCAL_SHELL_PAGE_ORIGIN) return null;
  const { request, send, event } = main;
  const { setShellLanguage, backup, files, offers, lockWhenIdle } = KELVORA_LOCAL;
  const { mailAfterSignIn, hostedApplication } = KELVORA_LOCAL;
  const ask = <Answer>(call: PageCall, read: (answer: unknown) => Answer, ...values: unknown[]) =>
    request(call, ...values)
      .catch(() => refused('LOCAL_SHELL_FAILED'))
      .then(read);
  return bridgeOf(KELVORA_LOCAL, main, {
    setShellLanguage: language => send(setShellLanguage, textOrNull(language)),
    backup: { onProgress: readEvent(event(backup.onProgress), readBackupProgress) },
    files: {
      copyToThisComputer: async input =>
        (await request(files.copyToThisComputer, input)) ?? refused('locked'),
      revealCopied: path => send(files.revealCopied, textOrNull(path)),
      openCopied: async path => ({
        ok: isSuccess(await request(files.openCopied, textOrNull(path))),
      }),
    },
    offers: { read: () => ask(offers.read, readLocalShellOffersAnswer) },
    lockWhenIdle: {
      read: () => ask(lockWhenIdle.read, readLocalLockWhenIdleAnswer),
      choose: minutes =>
        ask(
          lockWhenIdle.choose,
          readLocalLockWhenIdleAnswer,
          // Nothing else may pass for null, by which the workspace never locks.
          minutes === null || typeof minutes === 'number' ? minutes : 'refused',
        ),
    },
    mailAfterSignIn: {
      read: () => ask(mailAfterSignIn.read, readLocalMailAfterSignInAnswer),
      decline: () => ask(mailAfterSignIn.decline, readLocalMailAfterSignInAnswer),
    },
    hostedApplication: {
      requestStatement: asked => request(hostedApplication.requestStatement, copyRequest(asked)),
      openExternal: url => request(hostedApplication.openExternal, textOrNull(url)),
    },
  });
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}
