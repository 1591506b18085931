import { safely } from '../../../shared/guarded.ts';
import { type Clock, every } from '../../../shared/timers.ts';
import type { ConnectionLog } from '../connections/connection-log.ts';
import type { NetworkState, PowerEvents } from '../parts/part.ts';
import type { MailActivityNotice, MailActivityState } from './mail-channel-messages.ts';

interface MailActivityOptions {
  readonly workspaceUnlocked: () => boolean;
  readonly power?: PowerEvents | undefined;
  readonly network: NetworkState;
  readonly idleSeconds?: (() => number) | undefined;
  /** Whether the notice left. */
  readonly send: (notice: MailActivityNotice) => boolean;
  readonly pollMs: number;
  readonly clock: Clock;
  readonly log: ConnectionLog;
}

/** Who touched the computer less long ago than this is active. */
const ACTIVE_INPUT_SECONDS = 300;
/** Between two notices. */
const LEAST_INTERVAL_MS = 1_000;

/** Tells the backend program what the person and the computer do, so that it can pace its work. */
export function mailActivityMonitor({
  workspaceUnlocked,
  power,
  network,
  idleSeconds = () => 0,
  send,
  pollMs,
  clock,
  log,
}: MailActivityOptions) {
  let asleep = false;
  let current: MailActivityNotice | null = null;
  let outbox: readonly MailActivityNotice[] = [];
  let lastSentAt = Number.NEGATIVE_INFINITY;
  let cancelFlush: (() => void) | null = null;
  let subscriptions: readonly (() => void)[] = [];

  function derive(): MailActivityState {
    if (asleep) return 'asleep';
    if (!safely(workspaceUnlocked, false)) return 'locked';
    if (!safely(() => network.isOnline(), true)) return 'offline';
    const idle = safely(idleSeconds, 0);
    return Number.isFinite(idle) && idle < ACTIVE_INPUT_SECONDS ? 'active' : 'idle';
  }

  function refresh() {
    const state = derive();
    if (state === current?.state) return;
    const at = Math.max(0, Math.floor(clock.now()));
    const isBack = current?.state === 'offline' && (state === 'active' || state === 'idle');
    current = { state, at };
    // Of what still waits only the return of the network is worth telling late.
    const before = isBack
      ? [{ state: 'online', at } as const]
      : outbox.filter(notice => notice.state === 'online');
    outbox = [...before, current];
    log({ event: 'activity', code: state });
    flush();
  }

  function flush() {
    while (cancelFlush === null) {
      const [next, ...rest] = outbox;
      if (next === undefined) return;
      const waitMs = lastSentAt + LEAST_INTERVAL_MS - clock.elapsed();
      if (waitMs > 0) {
        cancelFlush = clock.after(waitMs, () => {
          cancelFlush = null;
          flush();
        });
        return;
      }
      outbox = rest;
      if (safely(() => send(next), false)) lastSentAt = clock.elapsed();
    }
  }

  function sleeps(value: boolean) {
    asleep = value;
    refresh();
  }

  return Object.freeze({
    start() {
      if (subscriptions.length > 0) return;
      subscriptions = [
        safely(() => power?.onSuspend(() => sleeps(true)), undefined),
        safely(() => power?.onResume(() => sleeps(false)), undefined),
        every(clock, pollMs, refresh),
      ].filter(end => end !== undefined);
      refresh();
    },
    stop() {
      for (const end of subscriptions) safely(end, undefined);
      subscriptions = [];
      cancelFlush?.();
      cancelFlush = null;
      outbox = [];
    },
    /** Reads the state again and tells a change. */
    refresh,
    /** A backend program has just become ready: it is told the state of now. */
    resend() {
      if (current === null) return refresh();
      outbox = [current];
      flush();
    },
  });
}
