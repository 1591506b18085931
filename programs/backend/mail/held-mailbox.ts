import { randomUUID } from 'node:crypto';
import type {
  MailAccountFacts,
  MailProvider,
  MailPurpose,
} from '../../../src/main/local/mail/mail-channel-protocol.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { Mailbox } from '../../shared/mailboxes.ts';
import type { ShellMail } from './shell-mail.ts';

/** The person's mailbox at one provider. */
export interface HeldMailbox {
  current(): Mailbox;
  /** As the main side lists it now. */
  become(account: MailAccountFacts | null): void;
  connect(): Promise<void>;
  cancelConnect(): Promise<void>;
  disconnect(revokeAtProvider: boolean): Promise<void>;
  /** Asks for access now, and again before each time that it ends. */
  open(): Promise<void>;
  /** Nothing can be asked for: the workspace is locked, say. */
  rest(): void;
}

export interface HeldMailboxPorts {
  readonly shell: Pick<ShellMail, 'ask'>;
  readonly clock: Clock;
  readonly changed: () => void;
}

const PURPOSES: readonly MailPurpose[] = Object.freeze(['mail', 'calendar']);
/** Access is asked for anew when no more than this is left of it. */
const LEAST_ACCESS_MS = 5 * 60_000;
const RETRY_SECONDS = 60;

export function heldMailbox(
  provider: MailProvider,
  { shell, clock, changed }: HeldMailboxPorts,
): HeldMailbox {
  let account: MailAccountFacts | null = null;
  let connectId: string | null = null;
  let isDisconnecting = false;
  let isOpen = false;
  let problem: Mailbox['problem'] = null;
  let cancelRenewal = () => {};
  /** Only the answer to the last ask for access counts, and none that a rest overtook. */
  let turn = 0;

  function rest() {
    turn += 1;
    cancelRenewal();
    isOpen = false;
    changed();
  }

  async function open() {
    const opened = account;
    if (opened?.state !== 'connected') return rest();
    cancelRenewal();
    turn += 1;
    const own = turn;
    const answer = await shell.ask('access-token', {
      provider,
      accountId: opened.accountId,
      purpose: 'mail',
      minValidityMs: LEAST_ACCESS_MS,
    });
    if (turn !== own) return;
    if (!answer.ok && answer.code === 'LOCAL_MAIL_RECONNECT_REQUIRED') {
      // The list still says otherwise where the main side could not write it down.
      account = { ...opened, state: 'needs-reconnect' };
      problem = null;
      return rest();
    }
    // The token itself is let go: nothing reads the mailbox yet.
    isOpen = answer.ok;
    const isLocked = !answer.ok && answer.code === 'LOCAL_MAIL_NOT_READY';
    problem = answer.ok || isLocked ? null : answer.code;
    const waitMs = answer.ok
      ? answer.expiresAt - LEAST_ACCESS_MS - clock.now()
      : (answer.retryAfterSeconds ?? RETRY_SECONDS) * 1000;
    if (!isLocked) cancelRenewal = clock.after(waitMs, open);
    changed();
  }

  function stateNow(): Mailbox['state'] {
    if (connectId !== null) return 'connecting';
    return isDisconnecting ? 'disconnecting' : (account?.state ?? 'absent');
  }

  return Object.freeze<HeldMailbox>({
    current: () => ({
      provider,
      address: account?.address ?? null,
      state: stateNow(),
      isOpen,
      problem,
    }),
    become(next) {
      if (next?.accountId !== account?.accountId || next?.state !== account?.state) rest();
      account = next;
      changed();
    },
    async connect() {
      if (connectId !== null || isDisconnecting) return;
      connectId = randomUUID();
      problem = null;
      changed();
      const answer = await shell.ask('connect', { provider, connectId, purposes: PURPOSES });
      connectId = null;
      if (answer.ok) {
        rest();
        account = answer.account;
        await open();
      } else {
        problem = answer.code;
        changed();
      }
    },
    async cancelConnect() {
      if (connectId !== null) await shell.ask('cancel-connect', { connectId });
    },
    async disconnect(revokeAtProvider) {
      if (account === null || connectId !== null || isDisconnecting) return;
      isDisconnecting = true;
      changed();
      const { accountId } = account;
      const answer = await shell.ask('disconnect', { provider, accountId, revokeAtProvider });
      isDisconnecting = false;
      problem = answer.ok ? null : answer.code;
      if (answer.ok) {
        account = null;
        rest();
      }
      changed();
    },
    open,
    rest,
  });
}
