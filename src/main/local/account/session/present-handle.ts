import type { AccountRefusal } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { SessionCredentials } from '../service/answers/session-answers.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import { type AccountRecord, MAX_RECORD_REPEAT_SECONDS } from '../stored/sign-in-record.ts';
import { type HandleFate, judgeRenewal } from './judge-renewal.ts';
import { jittered } from './pace.ts';
import { mayPresentAgain, repeatDeadlineMs } from './repeat-window.ts';
import type { SessionKeeperPorts, SignInEnd } from './session-keeper.ts';
import type { SignInInForce } from './sign-in-in-force.ts';
import type { Turns } from './turns.ts';

export type Renewal =
  | { readonly end: 'renewed' }
  /** The sign-in cannot go on. */
  | { readonly end: 'over'; readonly reason: SignInEnd }
  /** It may go on later. */
  | { readonly end: 'refused'; readonly refusal: AccountRefusal };

/** Gets a new session for the record in force, within the turn in which that was asked for. */
export type PresentHandle = (record: AccountRecord, turn: AbortSignal) => Promise<Renewal>;

/**
 * The service spends a handle when it receives it. So the disk says that it is on its way before it
 * leaves, and one whose answer was lost is sent again only while the service still knows it.
 */
export function handlePresenter(
  { service, deviceKey, scheduler, network, log }: SessionKeeperPorts,
  inForce: SignInInForce,
  turns: Turns,
): PresentHandle {
  const { now, random } = scheduler;

  return async (record, turn) => {
    if (turn.aborted) return gaveWay(turns);
    const key = deviceKey();
    if (key === null) return LOST;
    let unspent = !record.presenting;
    if (unspent && !network.isOnline()) return refusedWith(failed('offline'));
    if (!unspent && !mayPresentAgain(record, now())) return lost('repeat-window-over');
    const presented = unspent ? await markPresenting(record) : record;
    if (presented === null) return refusedWith(failed('storage-failed'));
    const deadline = repeatDeadlineMs(presented) ?? 0;

    for (let attempt = 1; ; attempt += 1) {
      const answer = await ask(key, presented);
      if (answer?.ok) {
        await adopt(answer.value);
        return { end: 'renewed' };
      }
      const fate = answer === null ? UNEXPECTED : judgeRenewal(answer);
      if (fate.fate === 'over') return { end: 'over', reason: fate.reason };
      if (fate.fate === 'unspent' && unspent) {
        await inForce.changeNow({ presenting: false, presentingSinceMs: null }, 'renewal');
        return refusedWith(fate.refusal);
      }
      // This try or an earlier one may have reached the service: no later answer undoes that.
      unspent = false;
      const { code, retryAfterSeconds } = fate.fate === 'unspent' ? fate.refusal : fate;
      const waitMs = retryAfterSeconds
        ? retryAfterSeconds * 1000
        : jittered(Math.min(FIRST_REPEAT_MS * 2 ** (attempt - 1), MAX_REPEAT_MS), random);
      if (now() + waitMs >= deadline) return lost(code, attempt);
      log({ event: 'renewal-repeated', code, count: attempt });
      if (!(await turns.pause(waitMs, turn))) return gaveWay(turns);
      // The computer may have slept through the pause.
      if (now() >= deadline) return lost('repeat-window-over');
    }
  };

  /** The service may have spent the handle, and doesn't know it any more. */
  function lost(code: string, attempt?: number): Renewal {
    log({ event: 'renewal-lost', code, ...(attempt && { count: attempt }) });
    return LOST;
  }

  /** Null when the disk refuses: then nothing may be sent. */
  async function markPresenting(record: AccountRecord): Promise<AccountRecord | null> {
    const marks = { presenting: true, presentingSinceMs: now() };
    return (await inForce.change(marks, 'renewal')) ? { ...record, ...marks } : null;
  }

  async function ask(key: DeviceKey, { renewalHandle }: AccountRecord) {
    try {
      return await service.renewSession(key, renewalHandle);
    } catch {
      log({ event: 'unexpected-failure', code: 'renewal' });
      return null;
    }
  }

  /** In force also when the disk refuses: the service has the last word on a handle. */
  async function adopt(credentials: SessionCredentials) {
    inForce.setToken(credentials, now());
    const { renewalHandle, renewalRepeatSeconds } = credentials;
    const members = {
      renewalHandle,
      presenting: false,
      presentingSinceMs: null,
      renewalRepeatSeconds: Math.min(renewalRepeatSeconds, MAX_RECORD_REPEAT_SECONDS),
    };
    await inForce.changeNow(members, 'renewal');
    log({ event: 'renewal-succeeded' });
  }
}

export function gaveWay({ stopped }: Turns): Renewal {
  return refusedWith(failed(stopped ? 'closed' : 'not-signed-in'));
}

export function refusedWith(refusal: AccountRefusal): Renewal {
  return { end: 'refused', refusal };
}

const FIRST_REPEAT_MS = 1000;
const MAX_REPEAT_MS = 8000;
const UNEXPECTED: HandleFate = Object.freeze({ fate: 'unknown', code: 'unexpected-failure' });
const LOST: Renewal = Object.freeze({ end: 'over', reason: 'sign-in-needed' });
