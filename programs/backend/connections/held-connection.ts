import { randomUUID } from 'node:crypto';
import type { AccountFacts } from '../../../src/main/local/connections/channel/account-facts.ts';
import type { Outcome } from '../../../src/shared/coded-error.ts';
import type { ConnectionProvider } from '../../../src/shared/contracts/connection-providers.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { Connection } from '../../shared/connections.ts';

export type ConnectedAccount = Omit<AccountFacts, 'directoryId' | 'grantedScopes'>;

/** Requests to the main side about mailboxes or drives. Their promises never reject. */
export interface ConnectionAsks {
  list(): Promise<Outcome<{ readonly accounts: readonly ConnectedAccount[] }, string>>;
  /** Resolves when the user has signed in, or when the attempt has failed or was cancelled. */
  connect(
    provider: ConnectionProvider,
    connectId: string,
  ): Promise<Outcome<{ readonly account: ConnectedAccount }, string>>;
  cancelConnect(connectId: string): Promise<unknown>;
  askForAccess(account: ConnectedAccount): Promise<Outcome<object, string>>;
  disconnect(
    account: ConnectedAccount,
    revokeAtProvider: boolean,
  ): Promise<Outcome<object, string>>;
  /** Returns further details about an account for the page. */
  detailsOf?(account: ConnectedAccount): Pick<Connection, 'pickedFiles' | 'leftOutFiles'>;
}

interface HeldConnectionPorts {
  readonly asks: ConnectionAsks;
  readonly clock: Clock;
  readonly changed: () => void;
}

type Wish =
  | {
      readonly state: 'connecting';
      readonly connectId: string;
      readonly interruptedBy: string | null;
    }
  | { readonly state: 'disconnecting' };

/**
 * An access token that is requested must be valid for at least this long. A minute is enough,
 * because the token is only requested as a test: nothing reads the mailbox or the drive yet.
 */
export const MIN_TOKEN_VALIDITY_MS = 60_000;
const RETRY_SECONDS = 60;
const NOT_READY_SECONDS = 10;
const LOCKED = 'LOCAL_CONNECT_LOCKED';

/** The user's mailbox or drive at one provider, and what the page shows about it. */
export function heldConnection(
  provider: ConnectionProvider,
  { asks, clock, changed }: HeldConnectionPorts,
) {
  let account: ConnectedAccount | null = null;
  /** The account whose permission has ended. The main side may still list it as connected. */
  let ended: ConnectedAccount | undefined;
  /** What the user has asked for, until the main side has answered. */
  let wish: Wish | null = null;
  let isOpen = false;
  /** True after the first test of the access. If a test fails, a timer repeats it. */
  let isAccessTested = false;
  let problem: Connection['problem'] = null;
  let nextTryAt: number | null = null;
  let cancelLook = () => {};
  /** Increases whenever the access is forgotten, so that answers to earlier tests are ignored. */
  let resetCount = 0;
  /** True after a lock or cover has interrupted connecting, until the user sees the workspace again. */
  let isInterruptionUnread = false;

  function forgetAccess() {
    resetCount += 1;
    cancelLook();
    nextTryAt = null;
    isAccessTested = false;
    isOpen = false;
    changed();
  }

  /**
   * Remembers why a sign-in in progress is being interrupted, because the main side will only
   * report that it was cancelled.
   */
  function noteInterruption(interruptedBy: string) {
    if (wish?.state !== 'connecting' || wish.interruptedBy === interruptedBy) return;
    wish = { ...wish, interruptedBy };
    isInterruptionUnread = interruptedBy === LOCKED;
  }

  /** Tests whether the provider still grants access. Repeats the test until it succeeds. */
  async function open() {
    if (account?.state !== 'connected' || isAccessTested) return;
    isAccessTested = true;
    await look(account);
  }

  async function look(opened: ConnectedAccount) {
    const before = resetCount;
    const answer = await asks.askForAccess(opened);
    if (resetCount !== before) return;
    if (!answer.ok && answer.code.endsWith('_RECONNECT_REQUIRED')) {
      ended = { ...opened, state: 'needs-reconnect' };
      account = ended;
      problem = null;
      return forgetAccess();
    }
    isOpen = answer.ok;
    if (problem !== LOCKED) problem = null;
    nextTryAt = null;
    if (!answer.ok) {
      // True if the workspace is being locked, or if the key store is unavailable for a moment.
      const isNotReady = answer.code.endsWith('_NOT_READY');
      const seconds = answer.retryAfterSeconds ?? (isNotReady ? NOT_READY_SECONDS : RETRY_SECONDS);
      if (!isNotReady) {
        problem = answer.code;
        nextTryAt = clock.now() + seconds * 1000;
      }
      cancelLook = clock.after(seconds * 1000, () => look(opened));
    }
    changed();
  }

  return Object.freeze({
    current: (): Connection => ({
      provider,
      address: account?.address ?? account?.displayName ?? null,
      state: wish?.state ?? account?.state ?? 'absent',
      isOpen,
      problem,
      ...(nextTryAt !== null && { nextTryAt }),
      ...(account && asks.detailsOf?.(account)),
    }),
    /** Called with the connected account that the main side lists, or null if it lists none. */
    become(next: ConnectedAccount | null) {
      const isSame =
        next?.accountId === account?.accountId && next?.connectedAt === account?.connectedAt;
      if (isSame && account === ended) return;
      if (!isSame) problem = null;
      if (!isSame || next?.state !== account?.state) forgetAccess();
      account = next;
      changed();
    },
    async connect() {
      if (wish !== null) return;
      const connectId = randomUUID();
      wish = { state: 'connecting', connectId, interruptedBy: null };
      problem = null;
      changed();
      const answer = await asks.connect(provider, connectId);
      const { interruptedBy } = wish;
      wish = null;
      if (answer.ok) {
        forgetAccess();
        account = answer.account;
        await open();
      } else {
        problem = interruptedBy ?? answer.code;
        changed();
      }
    },
    /** Called before the user connects another account, which cancels connecting this one. */
    giveWay() {
      noteInterruption('LOCAL_CONNECT_GAVE_WAY');
    },
    async cancelConnect() {
      if (wish?.state === 'connecting') await asks.cancelConnect(wish.connectId);
    },
    async disconnect(revokeAtProvider: boolean) {
      if (account === null || wish !== null) return;
      wish = { state: 'disconnecting' };
      problem = null;
      changed();
      const answer = await asks.disconnect(account, revokeAtProvider);
      wish = null;
      problem = answer.ok ? null : answer.code;
      if (answer.ok) {
        account = null;
        forgetAccess();
      }
      changed();
    },
    open,
    /** Called when the workspace is locked, or the computer sleeps or is offline. */
    rest() {
      if (!isOpen) forgetAccess();
    },
    /** Called when the main side locks or covers the workspace, which cancels connecting. */
    closing() {
      noteInterruption(LOCKED);
    },
    /**
     * Called at each lock. Clears the last error message. If this lock, or the cover before it, has
     * interrupted connecting, the message about that stays, because the user hasn't seen it yet.
     */
    lock() {
      noteInterruption(LOCKED);
      if (!isInterruptionUnread) problem = null;
      forgetAccess();
    },
    /** Called when the user sees the workspace again after a lock or a cover. */
    workspaceShown() {
      isInterruptionUnread = false;
    },
  });
}
