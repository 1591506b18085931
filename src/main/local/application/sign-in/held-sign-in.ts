/*
 * Watches the deadline of a sign-in that the service keeps while it waits for more from the
 * person. holdUntil arms one timer; when it fires, the client is asked again, and the ways return
 * only if nothing usable is held. `clear` stops the timer alone, whereas `drop` also discards the
 * sign-in at the client.
 */
import { safely } from '../../../../shared/guarded.ts';
import { HELD_SIGN_IN_STEPS } from '../../../../shared/sign-in-ways.ts';
import { type Clock, settledStep } from '../../../../shared/timers.ts';
import type { LocalVimraAccountClient } from '../../account/account-client.ts';
import type { StateStore } from '../state-store.ts';
import { signInFlowAtWays } from './flow-records.ts';

const HELD_TIMER_SLACK_MS = 250;
const HELD_TIMER_MAX_MS = 900_000;

export function heldSignInWatch(ports: {
  readonly store: StateStore;
  readonly client: () => Pick<LocalVimraAccountClient, 'heldSignIn' | 'dropHeldSignIn'> | null;
  readonly clock: Clock;
}) {
  const { store, client, clock } = ports;
  const end = settledStep(clock, HELD_TIMER_MAX_MS, timeUp);

  /** Lets the held sign-in go, at the account client too. */
  function drop() {
    safely(() => client()?.dropHeldSignIn(), undefined);
    end.cancel();
  }

  /** Offers the ways again once the service no longer keeps the sign-in. */
  function holdUntil(usableUntilMs: number) {
    // At clock time 4000 a deadline of 10,000 gives 6000 plus 250 of slack; a past deadline gives
    // 250. Longer waits are cut to the maximum, and timeUp arms the rest.
    const left = Math.min(HELD_TIMER_MAX_MS, Math.max(0, usableUntilMs - clock.elapsed()));
    end.later(left + HELD_TIMER_SLACK_MS);
  }

  function timeUp() {
    const { signInFlow, signingIn } = store.current();
    // A running attempt settles the flow itself, so the timer must not pull it away.
    if (!signInFlow || !HELD_SIGN_IN_STEPS.includes(signInFlow.step) || signingIn) return;
    const held = safely(() => client()?.heldSignIn() ?? null, null);
    // The client's own deadline counts, as it may be later than the one armed here.
    if (held && held.usableUntilMs > clock.elapsed()) {
      holdUntil(held.usableUntilMs);
      return;
    }
    drop();
    const refusal = Object.freeze({ code: 'sign-in-expired' });
    store.set({ signInFlow: signInFlowAtWays(signInFlow, refusal) });
  }

  return Object.freeze({ holdUntil, clear: end.cancel, drop });
}
