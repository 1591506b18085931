import type { InterfaceLanguage } from '../interface-language.ts';
import { SIGNED_TOKEN, text } from '../strict-read.ts';

/** What the main side asks the backend program about the workspace's one person, on its port. */
export const ACCOUNT_MESSAGE = Object.freeze({
  request: 'kelvora-local/account',
  answer: 'kelvora-local/account-answer',
});

/** What the backend program asks the main side, which alone has a way to the net. */
export const STATEMENT_KEYS_MESSAGE = Object.freeze({
  ask: 'kelvora-local/statement-keys-ask',
  answer: 'kelvora-local/statement-keys-answer',
});

export const ACCOUNT_OPS = Object.freeze([
  'status',
  'challenge',
  'sign-in',
  'confirm',
  'cancel',
  'unlock',
  'lock',
] as const);
export type AccountOp = (typeof ACCOUNT_OPS)[number];

export const SIGN_IN_PURPOSES = Object.freeze(['sign-in', 'pin-proof', 'reconnect'] as const);
export type SignInPurpose = (typeof SIGN_IN_PURPOSES)[number];

export const UNLOCK_METHODS = Object.freeze(['pin', 'recovery-key'] as const);
export type UnlockMethod = (typeof UNLOCK_METHODS)[number];

export const LOCK_REASONS = Object.freeze([
  'start',
  'request',
  'sleep',
  'os-lock',
  'idle',
  'sign-out',
  'session-lost',
  'proof-ended',
] as const);
export type LockReason = (typeof LOCK_REASONS)[number];

/** For whom the account service writes the statement of a sign-in. */
export const LOCAL_SIGN_IN_AUDIENCE = 'vimra-local' as const;

/** The members of each operation's request, beside `type`, `id` and `op`. */
export interface AccountAsk {
  readonly status: Readonly<Record<never, never>>;
  readonly challenge: Readonly<Record<never, never>>;
  readonly 'sign-in': Readonly<{
    statement: string;
    issuer: string;
    loopbackHttp: boolean;
    purpose: SignInPurpose;
  }>;
  readonly confirm: Readonly<{ pendingId: string; language: InterfaceLanguage | null }>;
  readonly cancel: Readonly<{ pendingId: string }>;
  readonly unlock: Readonly<{ method: UnlockMethod }>;
  readonly lock: Readonly<{ reason: LockReason }>;
}

export type Session = Readonly<{ token: string; expiresAt: string }>;

/** Three texts joined by dots; what they say is the backend's matter. */
export const isSessionToken = text(4096, { pattern: SIGNED_TOKEN });

export type CompletedSignIn = Readonly<{
  outcome: 'created' | 'signed-in';
  accountId: string;
  deviceId: string;
  previousDeviceId: string | null;
  session: Session;
}>;

/** The members of each operation's answer, beside `type`, `id` and `ok`. */
export interface AccountReply {
  readonly status:
    | Readonly<{ person: 'none' }>
    | Readonly<{ person: 'bound'; accountId: string; issuer: string }>;
  readonly challenge: Readonly<{
    audience: typeof LOCAL_SIGN_IN_AUDIENCE;
    windowJkt: string;
    requestId: string;
    expiresInSeconds: number;
  }>;
  readonly 'sign-in':
    | Readonly<{
        outcome: 'pending';
        pendingId: string;
        accountId: string;
        deviceId: string;
        expiresInSeconds: number;
      }>
    | Readonly<{
        outcome: 'reconnected';
        accountId: string;
        deviceId: string;
        previousDeviceId: string | null;
      }>
    | CompletedSignIn;
  readonly confirm: CompletedSignIn;
  readonly cancel: Readonly<{ cancelled: true }>;
  readonly unlock: Readonly<{ session: Session }>;
  readonly lock: Readonly<{ revoked: number }>;
}

/** The refusals the backend may answer; they reach the caller unchanged. */
export const BACKEND_REFUSAL_CODES = Object.freeze([
  'LOCAL_ACCOUNT_REQUEST_INVALID',
  'LOCAL_ACCOUNT_NOT_READY',
  'LOCAL_ACCOUNT_STATEMENT_REFUSED',
  'LOCAL_ACCOUNT_KEYS_UNAVAILABLE',
  'LOCAL_ACCOUNT_OTHER_ACCOUNT',
  'LOCAL_ACCOUNT_ISSUER_CHANGED',
  'LOCAL_ACCOUNT_NO_PERSON',
  'LOCAL_ACCOUNT_STATE_INVALID',
  'LOCAL_ACCOUNT_TWO_STEP_REQUIRED',
  'LOCAL_ACCOUNT_SESSION_FAILED',
  'LOCAL_ACCOUNT_CONFIRMATION_INVALID',
  'LOCAL_ACCOUNT_LOCKED_MEANWHILE',
  'LOCAL_ACCOUNT_PROOF_STALE',
  'LOCAL_ACCOUNT_PURPOSE_REFUSED',
  'LOCAL_ACCOUNT_FAILED',
] as const);
export type BackendRefusalCode = (typeof BACKEND_REFUSAL_CODES)[number];

/** The refusals that only this side of the channel makes. */
const CHANNEL_CODES = Object.freeze([
  'LOCAL_ACCOUNT_UNREACHABLE',
  'LOCAL_ACCOUNT_TIMEOUT',
  'LOCAL_ACCOUNT_ANSWER_INVALID',
] as const);
export type ChannelCode = (typeof CHANNEL_CODES)[number];
