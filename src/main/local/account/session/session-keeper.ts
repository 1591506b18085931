import { serialQueue, singleFlight } from '../../../../shared/queues.ts';
import type { NetworkState } from '../../parts/part.ts';
import type { AccountTiming } from '../account-build.ts';
import type { AccountChangeReason, AccountRefusal } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { AccountCode } from '../service/account-codes.ts';
import type { AccountLog } from '../service/account-log.ts';
import type { AccountServiceClient } from '../service/account-service-client.ts';
import type { SessionCredentials } from '../service/answers/session-answers.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import type { AccountRecord } from '../stored/sign-in-record.ts';
import type { AccountRecordStore } from '../stored/sign-in-record-store.ts';
import { pace as makePace } from './pace.ts';
import { gaveWay, handlePresenter, type Renewal, refusedWith } from './present-handle.ts';
import type { Scheduler } from './scheduler.ts';
import { signInInForce } from './sign-in-in-force.ts';
import { signOuts as makeSignOuts } from './sign-outs.ts';
import { turns as makeTurns } from './turns.ts';

export interface SessionKeeperPorts {
  readonly service: Pick<AccountServiceClient, 'renewSession' | 'endSession'>;
  readonly records: Pick<AccountRecordStore, 'save' | 'remove'>;
  /** The device key in force, or null. */
  deviceKey(): DeviceKey | null;
  readonly scheduler: Scheduler;
  readonly network: NetworkState;
  readonly timing: AccountTiming;
  readonly log: AccountLog;
  /** The sign-in in force ended by the service's word, or because its handle was lost. */
  onEnded(reason: SignInEnd): void;
}

/** Why a sign-in ended that the person did not end here. */
export type SignInEnd = Exclude<AccountChangeReason, 'signed-in' | 'signed-out'>;

/** A record with the first session token of its chain. */
interface NewSignIn {
  readonly record: AccountRecord;
  readonly credentials: SessionToken;
  /** By this computer's clock. */
  readonly issuedAtMs: number;
}

export type SessionToken = Pick<SessionCredentials, 'sessionToken' | 'sessionExpiresIn'>;

export interface Session {
  readonly ok: true;
  readonly token: string;
  readonly record: AccountRecord;
  readonly generation: number;
}

/** What the start of a new chain gave; without `adopt` the earlier chain stays in force. */
interface NewChain<Value> {
  readonly value: Value;
  readonly adopt?: NewSignIn;
}

type ChainReplacement<Value> =
  | { readonly kind: 'closed' | 'not-signed-in' }
  | { readonly kind: 'done'; readonly value: Value; readonly adopted: boolean }
  /** The sign-in has ended: the service no longer knows the earlier chain. */
  | { readonly kind: 'storage-failed'; readonly value: Value };

/**
 * Holds the sign-in in force: its record on the disk and, in memory only, the session token that
 * requests need. Nothing is renewed ahead of need.
 */
export function createSessionKeeper(ports: SessionKeeperPorts) {
  const { scheduler, timing, log } = ports;
  /** All that changes the record, one after the other. */
  const queue = serialQueue();
  const turns = makeTurns(scheduler);
  const pace = makePace(ports);
  const inForce = signInInForce(ports);
  const present = handlePresenter(ports, inForce, turns);
  const signOuts = makeSignOuts({ ports, queue, inForce, turns, pace, present, forget });
  const newChains = new Set<Promise<unknown>>();
  let newChainsBegun = 0;

  async function forget() {
    pace.clear();
    await inForce.forget();
  }

  async function endNow(reason: SignInEnd) {
    const wasSignedIn = inForce.signedIn !== null;
    await forget();
    // Whoever signed out meanwhile hears no other reason.
    if (!wasSignedIn) return;
    log({ event: 'session-ended', code: reason });
    ports.onEnded(reason);
  }

  function beginWith({ credentials, issuedAtMs }: Omit<NewSignIn, 'record'>) {
    inForce.setToken(credentials, issuedAtMs);
    pace.clear();
  }

  const renew = singleFlight(async (): Promise<Renewal> => {
    const turn = turns.current;
    const deferral = pace.deferral();
    if (deferral !== null) return refusedWith(deferral);
    const spread = pace.spreadLeft();
    if (spread > 0 && !(await turns.pause(spread, turn))) return gaveWay(turns);
    return queue.run(async () => {
      const { signedIn, token } = inForce;
      if (signedIn === null) return refusedWith(failed('not-signed-in'));
      // A sign-out or a new chain got one meanwhile.
      if (token !== null) return { end: 'renewed' };
      const renewal = await present(signedIn, turn);
      if (renewal.end === 'over') await endNow(renewal.reason);
      if (renewal.end === 'renewed') pace.clear();
      if (renewal.end === 'refused' && !NOT_DEFERRED.includes(renewal.refusal.code)) {
        const { code } = renewal.refusal;
        log({ event: 'renewal-deferred', code, count: pace.defer(renewal.refusal) });
      }
      return renewal;
    });
  });

  async function afterReplacement() {
    while (newChains.size > 0) await Promise.allSettled(newChains);
  }

  async function ensureSession(mayStartAgain = true): Promise<Session | AccountRefusal> {
    await afterReplacement();
    if (turns.stopped) return failed('closed');
    if (inForce.signedIn === null) return failed('not-signed-in');
    const session = sessionNow();
    if (session !== null) return session;
    const begun = newChainsBegun;
    const renewal = await renew();
    if (renewal.end === 'over') return failed(renewal.reason);
    if (renewal.end === 'renewed') return sessionNow() ?? failed('not-signed-in');
    // The renewal gave way to a new chain, which brings a session of its own.
    const again = mayStartAgain && newChainsBegun > begun;
    return again ? ensureSession(false) : renewal.refusal;
  }

  function sessionNow(): Session | null {
    const { signedIn: record, token, generation } = inForce;
    return record === null || token === null ? null : { ok: true, token, record, generation };
  }

  async function startNewChain<Value>(
    task: (record: AccountRecord) => Promise<NewChain<Value>>,
  ): Promise<ChainReplacement<Value>> {
    if (turns.stopped) return { kind: 'closed' };
    if (inForce.signedIn === null) return { kind: 'not-signed-in' };
    const { value, adopt } = await task(inForce.signedIn);
    if (adopt === undefined) return { kind: 'done', value, adopted: false };
    if (!(await inForce.changeChain(adopt.record))) {
      await endNow('sign-in-needed');
      return { kind: 'storage-failed', value };
    }
    beginWith(adopt);
    return { kind: 'done', value, adopted: true };
  }

  return Object.freeze({
    /** Puts the record that the start has read in force. */
    resumeFrom(record: AccountRecord) {
      inForce.replace(record);
      inForce.dropToken();
      pace.clear();
      signOuts.tellLater(scheduler.random() * timing.startSpreadMs);
    },
    /** Puts a new sign-in in force once its record is saved; throws when it cannot be. */
    adoptNew: (record: AccountRecord, credentials: SessionToken, issuedAtMs: number) =>
      queue.run(async () => {
        await inForce.saveNew(record);
        inForce.replace(record);
        beginWith({ credentials, issuedAtMs });
      }),
    /** Starts a new chain of sessions for the signed-in account, with no renewal beside it. */
    async replaceChain<Value>(
      task: (record: AccountRecord) => Promise<NewChain<Value>>,
    ): Promise<ChainReplacement<Value>> {
      if (turns.stopped) return { kind: 'closed' };
      newChainsBegun += 1;
      turns.giveWay();
      const newChain = queue.run(() => startNewChain(task));
      newChains.add(newChain);
      try {
        return await newChain;
      } finally {
        newChains.delete(newChain);
      }
    },

    /** A session for one request. */
    ensureSession: () => ensureSession(),
    /** The service refused this token. */
    invalidate(token: string) {
      if (token === inForce.token) inForce.dropToken();
    },
    /** The service said on a request of this generation that the sign-in is over. */
    end: (reason: SignInEnd, generation: number) =>
      queue.run(async () => {
        if (inForce.signedIn !== null && inForce.generation === generation) await endNow(reason);
      }),
    signOut: signOuts.signOut,
    settlePendingSignOut: signOuts.settlePendingSignOut,

    suspend: signOuts.suspend,
    resume: signOuts.resume,
    async stop() {
      turns.stop();
      signOuts.stop();
      await queue.run(() => inForce.removeForgotten());
      inForce.dropToken();
    },

    /** Also while its sign-out waits to be told. */
    currentRecord: () => inForce.record,
    /** Grows whenever the sign-in in force is replaced or ends. */
    currentGeneration: () => inForce.generation,
    /** Settles once no new chain is being started. */
    afterReplacement,
  });
}

/** After these there is nothing to wait for. */
const NOT_DEFERRED: readonly AccountCode[] = ['closed', 'offline', 'not-signed-in'];
