import type { HeldSignIn, SignInRefusal } from '../account-client.ts';
import type { Attempt } from './attempts.ts';
import type { ClientCore } from './client-core.ts';
import type { PendingSignIn } from './pending-sign-in.ts';

export type HeldSignIns = ReturnType<typeof heldSignIns>;

interface Held {
  readonly pending: PendingSignIn;
  /** In elapsed time, counted from the service's last word: the clock may be set meanwhile. */
  readonly usableUntilMs: number;
  next: HeldSignIn['next'];
  /** The computers that may give their place to this one, as the last list named them. */
  removable: readonly string[];
}

type DropReason =
  'superseded' | 'replaced' | 'expired' | 'cancelled' | 'dropped' | 'stopped' | 'refused';

/** The one sign-in that waits in memory until the person has given what the service asked for. */
export function heldSignIns({ scheduler, log, closed }: ClientCore) {
  let held: Held | null = null;
  let cancelTimer = () => {};

  const isOver = ({ usableUntilMs }: Held) => usableUntilMs <= scheduler.elapsed();

  function release() {
    cancelTimer();
    held = null;
  }

  function drop(reason: DropReason) {
    if (held === null) return;
    release();
    log({ event: 'sign-in-held-dropped', code: reason });
  }

  function summary(): HeldSignIn | null {
    if (held === null || isOver(held)) return null;
    const { next, pending, usableUntilMs } = held;
    return Object.freeze({ way: pending.way, next, usableUntilMs });
  }

  return Object.freeze({
    /** Answers the refusal, with what is held now. */
    hold(
      attempt: Attempt,
      pending: PendingSignIn,
      next: HeldSignIn['next'],
      refusal: SignInRefusal,
    ) {
      const remaining = pending.remainingMs();
      if (remaining <= 0 || closed()) return refusal;
      // Nobody is there any more to give what the service asks for.
      if (attempt.cancelled) return attempt.cutShort();
      drop('replaced');
      const usableUntilMs = scheduler.elapsed() + remaining;
      held = { pending, usableUntilMs, next, removable: [] };
      cancelTimer = scheduler.after(remaining, () => drop('expired'));
      log({ event: 'sign-in-held', code: next });
      return withHeld(refusal, summary());
    },
    held: () => held,
    /** The service would not take it any more. */
    isOver,
    summary,
    /** A step goes on with it, and holds it again only if the service asks again. */
    release,
    drop,
  });
}

export function withHeld(refusal: SignInRefusal, held: HeldSignIn | null): SignInRefusal {
  return held === null ? refusal : Object.freeze({ ...refusal, held });
}
