/*
 * Carries on a sign-in that waits in memory, either with an invitation code or by taking the place
 * of another computer of the account. Both ways pass through goOn, which checks the held sign-in,
 * takes it out of the holder and hands it to the step; the step may put it back when the service's
 * refusal leaves room for another try. Listing the computers keeps it held and notes which of them
 * may be chosen, so a listing has to come before takeWayBack.
 */
import { isInvitationCodeShape } from '../../../../shared/sign-in-ways.ts';
import { isUuid } from '../../../../shared/strict-read.ts';
import type { AccountAnswer, HeldSignIn, SignInRefusal, SignInResult } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { WayBackComputer } from '../service/answers/computer-answers.ts';
import type { Attempt, Attempts } from './attempts.ts';
import type { ClientCore } from './client-core.ts';
import type { CompleteSignIn } from './completion.ts';
import { type HeldSignIns, withHeld } from './held-sign-ins.ts';
import type { PendingSignIn } from './pending-sign-in.ts';
import type { PresentSignIn } from './presentation.ts';

/** Goes on with the held sign-in, without the browser. */
export function heldSteps(
  core: ClientCore,
  attempts: Attempts,
  held: HeldSignIns,
  { present, complete }: { readonly present: PresentSignIn; readonly complete: CompleteSignIn },
) {
  const { log, network } = core;

  function expired() {
    held.drop('expired');
    return failed('sign-in-expired');
  }

  // The checks are made inside the attempt and not by the callers, so they judge what is held when
  // the step begins.
  const goOn = (
    next: HeldSignIn['next'],
    step: (attempt: Attempt, pending: PendingSignIn) => Promise<SignInResult>,
  ) =>
    attempts.run('usual', attempt =>
      core.guarded(
        next === 'way-back' ? 'way-back' : 'sign-in',
        async () => {
          const asked = held.held();
          // With nothing held the left side is undefined, so this also answers for an empty
          // holder.
          if (asked?.next !== next) return failed('sign-in-needed');
          // Asked before the release below, so a try made offline leaves the sign-in held for a
          // later one.
          if (!network.isOnline()) return failed('offline');
          if (core.current() !== null) {
            held.drop('superseded');
            return failed('already-signed-in');
          }
          if (held.isOver(asked)) return expired();
          // Releasing stops the expiry timer, which could otherwise drop the sign-in in the middle
          // of the step, and a second call finds nothing to go on with. From here on the sign-in
          // is lost unless the step holds it again.
          held.release();
          attempt.commit();
          log({ event: 'sign-in-continued', code: next });
          return step(attempt, asked.pending);
        },
        'sign-in-failed',
      ),
    );

  /** The service removes the chosen computer and starts this one's session in one step. */
  async function recover(attempt: Attempt, pending: PendingSignIn, removeDeviceId: string) {
    const started = await pending.startInPlaceOf(removeDeviceId);
    if (started.ok) return complete(attempt, pending, started, null);
    const failure = await core.signInFailureOf(started);
    // Holding it again starts with an empty list of removable computers, so after either of these
    // refusals the computers must be listed anew before one can be chosen. After other failures
    // the sign-in stays released.
    const chooseAnother =
      started.kind === 'refused' &&
      (started.code === 'device-recently-active' || started.code === 'not-found');
    return chooseAnother ? held.hold(attempt, pending, 'way-back', failure) : failure;
  }

  return {
    async continueSignUp(invitationCode: string): Promise<SignInResult> {
      // With nothing held, the default lets the call through to goOn, which answers
      // 'sign-in-needed'. A sign-in held for 'way-back' is an invalid request here.
      const { next = 'invitation-code' } = held.held() ?? {};
      if (!isInvitationCodeShape(invitationCode) || next !== 'invitation-code') {
        return failed('invalid-request');
      }
      return goOn(next, (attempt, pending) => present(attempt, pending, { invitationCode }));
    },

    async listWayBackDevices(): Promise<AccountAnswer<readonly WayBackComputer[]> | SignInRefusal> {
      if (core.closed()) return failed('closed');
      const asked = held.held();
      if (asked === null) return failed('sign-in-needed');
      if (asked.next !== 'way-back') return failed('invalid-request');
      if (!network.isOnline()) return failed('offline');
      return core.guarded('way-back', async () => {
        if (held.isOver(asked)) return expired();
        const list = await asked.pending.listComputers();
        // Another sign-in may be held by now, or none.
        const stillHeld = held.held() === asked;
        if (list.ok) {
          // Written to the sign-in that was asked about, even if another has taken its place
          // meanwhile, so one account's computers never become choices for another's sign-in.
          asked.removable = list.value.filter(one => one.removable).map(one => one.deviceId);
          log({ event: 'way-back-listed', count: list.value.length });
          return { ok: true, value: list.value };
        }
        const failure = core.failureOf(list);
        // A rate limit, or a failure that is no refusal, doesn't rule the sign-in out, so it stays
        // held. If another is held by now, this answer must not drop or change it.
        if (!stillHeld || list.kind !== 'refused' || list.code === 'rate-limited') return failure;
        if (list.code !== 'not-found') {
          held.drop('refused');
          return failure;
        }
        // The sign-in has no account yet: it is a new person's.
        asked.next = 'invitation-code';
        // The step was changed in place, so the timer and the time limit set when it was held
        // still apply.
        log({ event: 'sign-in-held', code: asked.next });
        return withHeld(failure, held.summary());
      });
    },

    async takeWayBack(removeDeviceId: string): Promise<SignInResult> {
      const asked = held.held();
      const listed = asked?.next === 'way-back' && asked.removable.includes(removeDeviceId);
      if (!isUuid(removeDeviceId) || (asked !== null && !listed)) return failed('invalid-request');
      return goOn('way-back', (attempt, pending) => recover(attempt, pending, removeDeviceId));
    },
  };
}
