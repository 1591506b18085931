/*
 * Builds an in-memory computer for session tests: a manual clock, a disk that can refuse writes,
 * and a service that hands out renewal handles good for one use. Each `run` makes a new keeper
 * over the same disk, service and log, so what one run leaves there is what the next one finds.
 * Tests steer it by changing the shared objects between calls, such as `service.next`,
 * `disk.failing` and `network.online`.
 */
import { DEFAULT_TIMING } from '../../../../src/main/local/account/account-build.ts';
import type { AccountRefusal } from '../../../../src/main/local/account/account-client.ts';
import type { ServiceRefusalCode } from '../../../../src/main/local/account/service/account-codes.ts';
import type {
  ServiceOutcome,
  UnansweredCall,
} from '../../../../src/main/local/account/service/account-service.ts';
import type { SessionCredentials } from '../../../../src/main/local/account/service/answers/session-answers.ts';
import {
  createSessionKeeper,
  type Session,
  type SessionKeeperPorts,
} from '../../../../src/main/local/account/session/session-keeper.ts';
import type { AccountRecord } from '../../../../src/main/local/account/stored/sign-in-record.ts';
import type { LoggedEvent } from '../../../../src/main/local/log/event-line.ts';
import { type ManualClock, manualClock } from '../../../support/manual-clock.ts';
import { accountRecord, handle } from './account-record.ts';

const REPEAT_SECONDS = 60;

export function refusedBy(code: ServiceRefusalCode, seconds: number | null = null): UnansweredCall {
  return { ok: false, kind: 'refused', code, retryAfterSeconds: seconds };
}

/** Nobody heard the request. */
export const REQUEST_LOST = failedWith('connect-failed', false);
/** The service did all it was asked, and its answer never came. */
export const ANSWER_LOST = failedWith('timeout', true);

/**
 * Hoisted, so the two constants above can call it while the module loads. `ANSWER_LOST` is
 * compared by identity below: an equal object made elsewhere would be returned before the service
 * has done anything.
 */
function failedWith(reason: 'connect-failed' | 'timeout', sent: boolean): UnansweredCall {
  return { ok: false, kind: 'failed', reason, sent };
}

/**
 * The service, as far as sessions go: a handle is spent when it arrives, and answered alike for a
 * while when it comes again.
 */
function sessionService(clock: ManualClock) {
  let number = 1;
  let last: { readonly spent: string; readonly until: number; readonly answer: SessionCredentials };
  let open = true;
  const sessions = new Set<string>();

  return {
    /** How the next requests go wrong, in their order; `null` for one that goes well. */
    next: [] as (UnansweredCall | null)[],
    /** Runs before each request is answered. */
    arriving: async (_request: 'renew' | 'end') => {},
    presented: [] as { readonly handle: string; readonly at: number }[],
    life: 900,
    sessions,
    // Also true once an old handle has ended the chain, not just after a sign-out.
    get signedOut() {
      return !open;
    },

    // Clears the earlier tokens, so at most one session is open at a time. `number` starts at 1
    // for the handle a computer already holds, so the first call gives ses_2 and handle(2). It
    // reads `this.life` and must be called on the service object.
    start(): SessionCredentials {
      number += 1;
      const sessionToken = `ses_${number}`;
      sessions.clear();
      sessions.add(sessionToken);
      return {
        sessionToken,
        sessionExpiresIn: this.life,
        renewalHandle: handle(number),
        renewalExpiresAt: '2030-01-01T00:00:00Z',
        renewalRepeatSeconds: REPEAT_SECONDS,
      };
    },

    async renewSession(_: unknown, given: string): Promise<ServiceOutcome<SessionCredentials>> {
      // Noted before the hook and the queue are looked at, so lost and refused requests count too.
      this.presented.push({ handle: given, at: clock.now() });
      await this.arriving('renew');
      // Renewals and sign-outs draw from the same queue; once it is empty, requests go well.
      const wrong = this.next.shift() ?? null;
      if (wrong !== null && wrong !== ANSWER_LOST) return wrong;
      if (!open) return refusedBy('renewal-refused');
      // When handle(1) arrives at 0 ms it gives ses_2 and is remembered until 60,000 ms. Coming
      // again at 60,000 it gets the same ses_2; at 60,001 it ends the chain.
      if (given === handle(number)) {
        const until = clock.now() + REPEAT_SECONDS * 1000;
        last = { spent: given, until, answer: this.start() };
      } else if (given !== last?.spent || clock.now() > last.until) {
        // Somebody presents an old handle: the service ends the whole chain.
        open = false;
        return refusedBy('renewal-refused');
      }
      return wrong ?? { ok: true, value: last.answer, serverTimeMs: clock.now() };
    },

    async endSession(_: unknown, token: string): Promise<ServiceOutcome<true>> {
      await this.arriving('end');
      const wrong = this.next.shift() ?? null;
      if (wrong !== null && wrong !== ANSWER_LOST) return wrong;
      if (!open || !sessions.has(token)) return refusedBy('session-refused');
      open = false;
      return wrong ?? { ok: true, value: true, serverTimeMs: clock.now() };
    },
  };
}

/** A computer whose disk and service outlive the runs of its program. */
export function computer({ record = accountRecord() as AccountRecord | null } = {}) {
  const clock = manualClock();
  const service = sessionService(clock);
  const disk = {
    record,
    failing: [] as readonly ('save' | 'remove')[],
    // Awaited before `failing` is checked, so a test can hold a write and decide meanwhile whether
    // it fails.
    writing: async () => {},
    async save(next: AccountRecord) {
      await disk.writing();
      if (disk.failing.includes('save')) throw new Error('The disk is full.');
      disk.record = next;
    },
    async remove() {
      await disk.writing();
      if (disk.failing.includes('remove')) throw new Error('The disk is gone.');
      disk.record = null;
    },
  };
  const heard: string[] = [];
  const network = { online: true, isOnline: () => network.online };
  const key: { current: ReturnType<SessionKeeperPorts['deviceKey']> } = { current: DEVICE_KEY };

  return {
    clock,
    service,
    disk,
    heard,
    network,
    key,
    // `change` replaces whole ports, not single methods: a new `records` has to bring both `save`
    // and `remove`.
    run(change: Partial<SessionKeeperPorts> = {}) {
      const keeper = createSessionKeeper({
        service,
        records: disk,
        // Looked up at each call, so a key changed in the middle of a run counts from the next
        // call on.
        deviceKey: () => key.current,
        scheduler: { ...clock, random: () => 0.5 },
        network,
        timing: DEFAULT_TIMING,
        log: ({ event, code, count }: LoggedEvent) =>
          heard.push([event, code, count].filter(said => said !== undefined).join(' ')),
        onEnded: reason => heard.push(`ended: ${reason}`),
        ...change,
      });
      if (disk.record !== null) keeper.resumeFrom(disk.record);
      return keeper;
    },
  };
}

export const DEVICE_KEY = {
  publicJwk: { kty: 'EC', crv: 'P-256', x: '', y: '' },
  thumbprint: '',
  // 64 bytes is the length of a raw P-256 signature. The service above ignores its key argument,
  // so it checks none.
  sign: () => new Uint8Array(64),
} as const;

/** The token, or the code of why there is none. */
export function said(answer: Session | AccountRefusal): string {
  return answer.ok ? answer.token : answer.code;
}
