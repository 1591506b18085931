import { wait } from '../../../../shared/timers.ts';
import type { AccountRefusal } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { Authentication } from '../browser/sign-in-results.ts';
import type { ClientCore } from './client-core.ts';

/** One sign-in through the browser, from its first step to its end. */
export interface Attempt {
  readonly authentication: Authentication;
  readonly signal: AbortSignal;
  /** From here on its session is being started or saved: nothing cuts it short. */
  commit(): void;
  /** Waits, and can be cut short meanwhile; false when it was. */
  pause(ms: number): Promise<boolean>;
  /** The person cancelled it, perhaps when nothing could cut it short. */
  readonly cancelled: boolean;
  /** Why it was cut short. */
  cutShort(): AccountRefusal;
}

export type Attempts = ReturnType<typeof createAttempts>;

type Leave = 'sign-in-superseded' | 'sign-in-cancelled' | 'closed';

interface Leaving extends Attempt {
  leave(because: Leave): void;
}

/** `start` answers why the client cannot begin. */
export function createAttempts(
  { scheduler, closed }: Pick<ClientCore, 'scheduler' | 'closed'>,
  start: () => Promise<AccountRefusal | null>,
) {
  let nextCancel = new AbortController();
  let latest: { readonly attempt: Leaving; readonly ended: Promise<unknown> } | null = null;

  function newAttempt(authentication: Authentication): Leaving {
    const controller = new AbortController();
    const { signal } = controller;
    let committed = false;
    let leaving: Leave | null = null;
    return Object.freeze<Leaving>({
      authentication,
      signal,
      commit() {
        committed = true;
      },
      async pause(ms) {
        committed = false;
        // Asked to leave while nothing could cut it short: now something can.
        if (leaving) controller.abort();
        committed = await wait(scheduler, ms, signal);
        return committed;
      },
      get cancelled() {
        return leaving === 'sign-in-cancelled';
      },
      leave(because) {
        leaving = because;
        if (!committed) controller.abort();
      },
      cutShort: () => failed(leaving ?? 'sign-in-cancelled'),
    });
  }

  async function run<T>(authentication: Authentication, steps: (attempt: Attempt) => Promise<T>) {
    const before = latest;
    const attempt = newAttempt(authentication);
    const result = (async () => {
      before?.attempt.leave('sign-in-superseded');
      await before?.ended;
      if (attempt.signal.aborted) return attempt.cutShort();
      if (closed()) return failed('closed');
      return (await start()) ?? steps(attempt);
    })();
    const mine = { attempt, ended: result.catch(() => {}) };
    latest = mine;
    try {
      return await result;
    } finally {
      if (latest === mine) latest = null;
    }
  }

  return Object.freeze({
    /** Runs the steps once the attempt before has ended, which is cut short where it can be. */
    run,
    cancel() {
      latest?.attempt.leave('sign-in-cancelled');
      const cancelled = nextCancel;
      nextCancel = new AbortController();
      cancelled.abort();
    },
    /** Aborts when somebody cancels next, be it before the browser opened. */
    get nextCancel() {
      return nextCancel.signal;
    },
    /** Cuts the running attempt short for good, or waits until it has kept its session. */
    async stop() {
      latest?.attempt.leave('closed');
      await latest?.ended;
    },
  });
}
