import type { SerialQueue } from '../../../../shared/queues.ts';
import { within } from '../../../../shared/timers.ts';
import type { ServiceRefusalCode } from '../service/account-codes.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import { jittered, type Pace } from './pace.ts';
import type { PresentHandle } from './present-handle.ts';
import type { SessionKeeperPorts } from './session-keeper.ts';
import type { SignInInForce } from './sign-in-in-force.ts';
import type { Turns } from './turns.ts';

interface SignOutsOptions {
  readonly ports: SessionKeeperPorts;
  readonly queue: SerialQueue;
  readonly inForce: SignInInForce;
  readonly turns: Turns;
  readonly pace: Pace;
  readonly present: PresentHandle;
  forget(): Promise<void>;
}

/**
 * The person is signed out at once, with or without the service, which is told as soon as it can
 * be. Until then the record stays: only its handle can end the sessions there.
 */
export function signOuts({
  ports: { service, deviceKey, scheduler, network, timing, log },
  queue,
  inForce,
  turns,
  pace,
  present,
  forget,
}: SignOutsOptions) {
  let cancelTimer = () => {};
  let asleep = false;

  function tellLater(delayMs: number) {
    cancelTimer();
    if (!inForce.record?.signOutPending || asleep || turns.stopped) return;
    cancelTimer = scheduler.after(Math.max(0, Math.round(delayMs)), () => void tellNow());
  }

  async function tellNow() {
    if (!inForce.record?.signOutPending) return;
    if (!network.isOnline()) return tellAfterNetwork();
    const turn = turns.current;
    if ((await queue.run(() => tell(turn))) === 'told') return;
    pace.countFailure();
    tellLater(pace.waitAfterFailure());
  }

  function tellAfterNetwork() {
    tellLater(jittered(timing.offlineRecheckMs, scheduler.random));
  }

  /** Inside the queue, like all that changes the record. */
  async function tell(turn: AbortSignal): Promise<'told' | 'pending'> {
    if (!inForce.record?.signOutPending) return 'told';
    const key = deviceKey();
    if (key === null) return forgotten();
    if (!network.isOnline()) return 'pending';
    for (const tokenMayBeOld of [true, false]) {
      if (inForce.token === null) {
        const renewal = await present(inForce.record, turn);
        if (renewal.end === 'over') return forgotten();
      }
      const { token } = inForce;
      if (token === null) return 'pending';
      const end = await endSession(key, token);
      if (end === 'ended') {
        await forget();
        log({ event: 'sign-out-completed' });
        return 'told';
      }
      if (end === 'over') return forgotten();
      if (end === 'session-refused' && tokenMayBeOld) inForce.dropToken();
      else return 'pending';
    }
    return 'pending';
  }

  async function forgotten() {
    await forget();
    return 'told' as const;
  }

  async function endSession(key: DeviceKey, token: string) {
    try {
      const answer = await service.endSession(key, token);
      if (answer.ok) return 'ended';
      if (answer.kind !== 'refused') return 'failed';
      if (SIGN_IN_IS_OVER.includes(answer.code)) return 'over';
      return answer.code === 'session-refused' ? 'session-refused' : 'failed';
    } catch {
      log({ event: 'unexpected-failure', code: 'sign-out' });
      return 'failed';
    }
  }

  /** Signs out on this computer alone. */
  async function leaveHere(onSignedOutHere: () => void) {
    const marked = await inForce.markSignedOut();
    if (marked === 'not-signed-in') return marked;
    if (marked === 'refused') await forget();
    onSignedOutHere();
    return marked === 'refused' ? 'forgotten' : marked;
  }

  /** Without a mark on the disk there is nothing that could tell the service later: once or never. */
  async function tellWithoutMark(token: string | null) {
    const key = deviceKey();
    const mayTell = key !== null && token !== null && network.isOnline();
    if (!mayTell || (await endSession(key, token)) !== 'ended') return 'pending';
    log({ event: 'sign-out-completed' });
    return 'told';
  }

  return Object.freeze({
    /** The hook is called once the computer is signed out, before the service is told. */
    async signOut(onSignedOutHere: () => void) {
      turns.giveWay();
      const turn = turns.current;
      // Ahead of the queue, in which a request may be under way that a silent service never answers.
      const { token } = inForce;
      const here = await leaveHere(onSignedOutHere);
      return queue.run(async () => {
        // A sign-in whose session was being saved when the person signed out.
        const now = here === 'not-signed-in' ? await leaveHere(onSignedOutHere) : here;
        if (now === 'forgotten') {
          const last = inForce.token ?? token;
          inForce.dropToken();
          return tellWithoutMark(last);
        }
        if (inForce.record === null) return now === 'marked' ? 'told' : 'not-signed-in';
        cancelTimer();
        const told = await tell(turn);
        if (told === 'pending') {
          log({ event: 'sign-out-pending' });
          if (network.isOnline()) tellLater(pace.waitAfterFailure());
          else tellAfterNetwork();
        }
        return told;
      });
    },

    /**
     * Before a new sign-in: an earlier sign-out is told now or never. Whoever gives the sign-in up
     * waits no longer; the sign-out then stays to be told.
     */
    async settlePendingSignOut(givenUp: AbortSignal) {
      const turn = AbortSignal.any([turns.current, givenUp]);
      const settled = queue.run(async () => {
        if ((await tell(turn)) === 'pending' && !givenUp.aborted) await forget();
      });
      await within(settled, Number.POSITIVE_INFINITY, { signal: givenUp });
    },

    /** Looks after this time whether a sign-out still has to be told. */
    tellLater,
    suspend() {
      asleep = true;
      cancelTimer();
    },
    resume() {
      if (!asleep) return;
      asleep = false;
      tellLater(pace.spreadAfterWake());
    },
    stop: () => cancelTimer(),
  });
}

const SIGN_IN_IS_OVER: readonly ServiceRefusalCode[] = [
  'device-removed',
  'account-suspended',
  'account-deleted',
];
