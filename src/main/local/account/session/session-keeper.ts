import type { Refusal } from '../../../../shared/coded-error.ts';
import type { NetworkState } from '../../parts/part.ts';
import type { AccountChangeReason } from '../account-client.ts';
import type { AccountCode, RateLimitKind } from '../service/account-codes.ts';
import type { AccountLog } from '../service/account-log.ts';
import type { AccountServiceClient, SessionCredentials } from '../service/account-service.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import type { AccountRecord } from '../stored/sign-in-record.ts';
import type { AccountRecordStore } from '../stored/sign-in-record-store.ts';
import type { Scheduler } from './scheduler.ts';

export interface SessionKeeperPorts {
  readonly service: Pick<AccountServiceClient, 'renewSession' | 'endSession'>;
  readonly records: Pick<AccountRecordStore, 'save' | 'remove'>;
  /** The device key in force, or null. */
  deviceKey(): DeviceKey | null;
  readonly scheduler: Scheduler;
  readonly network: NetworkState;
  readonly timing: SessionTiming;
  readonly log: AccountLog;
  /** The sign-in in force ended by the service's word, or because its handle was lost. */
  onEnded(reason: SignInEnd): void;
}

/** All in milliseconds. */
export interface SessionTiming {
  readonly backoffBaseMs: number;
  readonly backoffCapMs: number;
  /** Over so long the first renewals after a wake are spread. */
  readonly resumeSpreadMs: number;
  /** Over so long the telling of a sign-out is spread at the start. */
  readonly startSpreadMs: number;
  readonly offlineRecheckMs: number;
}

/** Why a sign-in ended that the person did not end here. */
export type SignInEnd = Exclude<AccountChangeReason, 'signed-in' | 'signed-out'>;

/**
 * Holds the sign-in in force: its record on the disk and, in memory only, the session token that
 * requests need. Nothing is renewed ahead of need.
 */
export interface SessionKeeper {
  /** Puts the record that the start has read in force. */
  resumeFrom(record: AccountRecord): void;
  /** Puts a new sign-in in force once its record is saved; throws when it cannot be. */
  adoptNew(record: AccountRecord, credentials: SessionToken, issuedAtMs: number): Promise<void>;
  /** Starts a new chain of sessions for the signed-in account, with no renewal beside it. */
  replaceChain<Value>(
    task: (record: AccountRecord) => Promise<ChainStart<Value>>,
  ): Promise<ChainReplacement<Value>>;

  /** A session for one request. */
  ensureSession(): Promise<Session | SessionRefusal>;
  /** The service refused this token. */
  invalidate(token: string): void;
  /** The service said on a request of this generation that the sign-in is over. */
  end(reason: SignInEnd, generation: number): Promise<void>;
  /** The hook is called once the computer is signed out, before the service is told. */
  signOut(onSignedOutHere: () => void): Promise<'not-signed-in' | 'told' | 'pending'>;
  /** Before a new sign-in: an earlier sign-out is told now or never. */
  settlePendingSignOut(): Promise<void>;

  suspend(): void;
  resume(): void;
  stop(): Promise<void>;

  /** Also while its sign-out waits to be told. */
  currentRecord(): AccountRecord | null;
  /** Grows whenever the sign-in in force is replaced or ends. */
  currentGeneration(): number;
  /** Settles once no new chain is being started. */
  afterReplacement(): Promise<void>;
}

export type SessionToken = Pick<SessionCredentials, 'sessionToken' | 'sessionExpiresIn'>;

export interface Session {
  readonly ok: true;
  readonly token: string;
  readonly record: AccountRecord;
  readonly generation: number;
}

export type SessionRefusal = Refusal<AccountCode> & {
  /** Beside "rate-limited" only. */
  readonly rateLimit?: RateLimitKind;
};

/** What the start of a new chain gave; without `adopt` the earlier chain stays in force. */
export interface ChainStart<Value> {
  readonly value: Value;
  readonly adopt?: {
    readonly record: AccountRecord;
    readonly credentials: SessionToken;
    readonly issuedAtMs: number;
  };
}

export type ChainReplacement<Value> =
  | { readonly kind: 'closed' | 'not-signed-in' }
  | { readonly kind: 'done'; readonly value: Value; readonly adopted: boolean }
  /** The sign-in has ended: the service no longer knows the earlier chain. */
  | { readonly kind: 'storage-failed'; readonly value: Value };
