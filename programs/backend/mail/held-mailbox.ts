import { randomUUID } from 'node:crypto';
import type {
  MailAccountFacts,
  MailProvider,
  MailPurpose,
} from '../../../src/main/local/mail/mail-channel-protocol.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { Mailbox } from '../../shared/mailboxes.ts';
import type { ShellMail } from '../main-side/shell-mail.ts';

/** The person's mailbox at one provider. */
export interface HeldMailbox {
  current(): Mailbox;
  /** As the main side lists it now. */
  become(account: MailAccountFacts | null): void;
  connect(): Promise<void>;
  cancelConnect(): Promise<void>;
  disconnect(revokeAtProvider: boolean): Promise<void>;
  /** Sees to it that there is access: asks for it now, and again before each time that it ends. */
  open(): Promise<void>;
  /** Nothing can be asked for: the computer is offline, say. */
  rest(): void;
  /** Rests, and whoever opens the workspace next reads nothing of what failed before. */
  lock(): void;
}

export interface HeldMailboxPorts {
  readonly shell: Pick<ShellMail, 'ask'>;
  readonly clock: Clock;
  readonly changed: () => void;
}

type Wish =
  | { readonly state: 'connecting'; readonly connectId: string }
  | { readonly state: 'disconnecting' };

const PURPOSES: readonly MailPurpose[] = Object.freeze(['mail', 'calendar']);
/** Access is asked for anew when no more than this is left of it. */
const LEAST_ACCESS_MS = 5 * 60_000;
const RETRY_SECONDS = 60;

export function heldMailbox(
  provider: MailProvider,
  { shell, clock, changed }: HeldMailboxPorts,
): HeldMailbox {
  let account: MailAccountFacts | null = null;
  /** What the person wants of it, until the main side has answered. */
  let wish: Wish | null = null;
  let isOpen = false;
  /** Access was asked for, and will be again in time. */
  let isSeenTo = false;
  let problem: Mailbox['problem'] = null;
  let cancelRenewal = () => {};
  /** An answer that a rest overtook says nothing any more. */
  let rests = 0;

  function rest() {
    rests += 1;
    cancelRenewal();
    isSeenTo = false;
    isOpen = false;
    changed();
  }

  async function open() {
    if (account?.state !== 'connected' || isSeenTo) return;
    isSeenTo = true;
    await askForAccess(account);
  }

  async function askForAccess(opened: MailAccountFacts) {
    const before = rests;
    const answer = await shell.ask('access-token', {
      provider,
      accountId: opened.accountId,
      purpose: 'mail',
      minValidityMs: LEAST_ACCESS_MS,
    });
    if (rests !== before) return;
    if (!answer.ok && answer.code === 'LOCAL_MAIL_RECONNECT_REQUIRED') {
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
    isSeenTo = !isLocked;
    if (isSeenTo) cancelRenewal = clock.after(waitMs, () => askForAccess(opened));
    changed();
  }

  return Object.freeze<HeldMailbox>({
    current: () => ({
      provider,
      address: account?.address ?? null,
      state: wish?.state ?? account?.state ?? 'absent',
      isOpen,
      problem,
    }),
    become(next) {
      const isSame =
        next?.accountId === account?.accountId && next?.connectedAt === account?.connectedAt;
      // The main side may have been unable to write down that the grant is gone.
      if (isSame && account?.state === 'needs-reconnect') return;
      if (!isSame || next?.state !== account?.state) rest();
      account = next;
      changed();
    },
    async connect() {
      if (wish !== null) return;
      const connectId = randomUUID();
      wish = { state: 'connecting', connectId };
      problem = null;
      changed();
      const answer = await shell.ask('connect', { provider, connectId, purposes: PURPOSES });
      wish = null;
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
      if (wish?.state !== 'connecting') return;
      await shell.ask('cancel-connect', { connectId: wish.connectId });
    },
    async disconnect(revokeAtProvider) {
      if (account === null || wish !== null) return;
      wish = { state: 'disconnecting' };
      problem = null;
      changed();
      const { accountId } = account;
      const answer = await shell.ask('disconnect', { provider, accountId, revokeAtProvider });
      wish = null;
      problem = answer.ok ? null : answer.code;
      if (answer.ok) {
        account = null;
        rest();
      }
      changed();
    },
    open,
    rest,
    lock() {
      problem = null;
      rest();
    },
  });
}
