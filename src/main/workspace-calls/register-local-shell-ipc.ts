import type { ChannelEvent } from '../../platform/channels.ts';
import type { Page } from '../../platform/pages.ts';
import { refused } from '../../shared/coded-error.ts';
import {
  isLocalShellLanguage,
  LOCAL_SHELL_CHANNELS,
  LOCAL_SHELL_MESSAGES,
  type ShellAnswer,
} from '../../shared/contracts/local-shell-contract.ts';
import { guarded, guardedAsync, safely } from '../../shared/guarded.ts';
import { entriesOf } from '../../shared/record-of.ts';
import { backupAnswers } from './backup-answers.ts';
import type { LocalShellCallPorts, SenderTest } from './local-shell-ports.ts';
import { lockWhenIdleAnswers } from './lock-when-idle-answers.ts';
import { mailAfterSignInAnswers } from './mail-after-sign-in-answers.ts';

type Request = Exclude<keyof typeof LOCAL_SHELL_CHANNELS, 'backupProgress'>;
type Answer = (...values: readonly unknown[]) => ShellAnswer | Promise<ShellAnswer>;

const DONE: ShellAnswer = Object.freeze({ ok: true });
const NOT_AVAILABLE = refused('LOCAL_SHELL_NOT_AVAILABLE');

/** Answers the workspace page's own calls; the removal takes all of them back. */
export function registerLocalShellIpc(ports: LocalShellCallPorts): () => void {
  const { desktop, isTrustedShellSender, idleLock, recordWorkspaceLanguage, log } = ports;

  const answers: Readonly<Record<Request, Answer>> = {
    async lock() {
      await ports.application.lockNow();
      return DONE;
    },
    signOut() {
      log(
        'local-shell sign-out refused: LOCAL_SHELL_NOT_AVAILABLE (the account is disconnected only on its own screen)',
      );
      return NOT_AVAILABLE;
    },
    quit() {
      const { quit } = ports;
      if (quit === undefined) return NOT_AVAILABLE;
      // The page has its answer before the quit asks the person anything.
      setImmediate(() => guarded(log, `local-shell ${LOCAL_SHELL_CHANNELS.quit}`, quit));
      return DONE;
    },
    openAccount: async () => ((await ports.openAccount()) ? DONE : NOT_AVAILABLE),
    clearBrowsingData: async () => ({ ok: true, ...(await ports.clearBrowsingData()) }),
    offers: () => (ports.offers ? { ok: true, offers: ports.offers() } : NOT_AVAILABLE),
    ...backupAnswers(ports),
    ...lockWhenIdleAnswers(ports),
    ...mailAfterSignInAnswers(ports),
  };
  const otherSenders: Partial<Record<Request, SenderTest | undefined>> = {
    openAccount: ports.isTrustedAccountOpener,
    offers: ports.isTrustedOffersReader,
  };

  const messages: Readonly<
    Record<keyof typeof LOCAL_SHELL_MESSAGES, (message: unknown, sender: Page) => void>
  > = {
    setShellLanguage(language) {
      if (!isLocalShellLanguage(language)) {
        log('local-shell set-shell-language ignored: LOCAL_SHELL_LANGUAGE_REFUSED');
        return;
      }
      const recorded = recordWorkspaceLanguage?.(language) ?? Promise.reject();
      recorded.catch(() => log('local-shell set-shell-language: LOCAL_SHELL_LANGUAGE_NOT_KEPT'));
    },
    idleLockReport: (message, sender) => idleLock?.report(message, sender),
    idleLockOutcome: (message, sender) => idleLock?.outcome(message, sender),
  };

  const isFrom = (trusts: SenderTest, event: ChannelEvent) =>
    safely(() => trusts(event) === true, false);

  const removals = [
    ...entriesOf(answers).map(([name, answer]) => {
      const channel = LOCAL_SHELL_CHANNELS[name];
      const mayCall = otherSenders[name] ?? isTrustedShellSender;
      return desktop.channels.handle(channel, async (event, ...values) => {
        if (!isFrom(mayCall, event)) return refused('LOCAL_SHELL_CALL_REFUSED');
        const answered = await guardedAsync(log, `local-shell ${channel}`, () => answer(...values));
        return answered ?? refused('LOCAL_SHELL_FAILED');
      });
    }),
    ...entriesOf(messages).map(([name, take]) =>
      desktop.channels.on(LOCAL_SHELL_MESSAGES[name], (event, message) => {
        if (isFrom(isTrustedShellSender, event)) take(message, event.sender);
        else log(`local-shell ${MESSAGE_WORDS[name]} ignored: LOCAL_SHELL_CALL_REFUSED`);
      }),
    ),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}

const MESSAGE_WORDS: Readonly<Record<keyof typeof LOCAL_SHELL_MESSAGES, string>> = {
  setShellLanguage: 'set-shell-language',
  idleLockReport: 'idle-lock report',
  idleLockOutcome: 'idle-lock outcome',
};
