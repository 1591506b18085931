import type { InterfaceLanguage } from '../interface-language.ts';
import {
  type Fields,
  type Guard,
  isUuid,
  nullable,
  oneOf,
  readRecord,
  record,
  SIGNED_TOKEN,
  text,
  whole,
} from '../strict-read.ts';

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

/** After a lock: whether the backend program holds notes that no disk has taken yet. */
export const UNKEPT_NOTES_MESSAGE = 'kelvora-local/unkept-notes';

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

/** Three texts joined by dots; what they say is the backend's matter. */
export const isSessionToken = text(4096, { pattern: SIGNED_TOKEN });

const isHandle = text(43, { least: 43, pattern: /^[\w-]+$/ });

const isOrigin: Guard<string> = (value): value is string =>
  text(512)(value) && URL.canParse(value) && new URL(value).origin === value;

const isSession = record({
  token: isSessionToken,
  expiresAt: (value): value is string => text(64)(value) && !Number.isNaN(Date.parse(value)),
});

const DEVICES = {
  accountId: isUuid,
  deviceId: isUuid,
  previousDeviceId: nullable(isUuid),
};

const completedSignIn = (members: Fields) =>
  readRecord(members, {
    outcome: oneOf(['created', 'signed-in']),
    ...DEVICES,
    session: isSession,
  });

/**
 * Reads the members of each operation's answer, beside `type`, `id` and `ok`; null for one that
 * breaks its form in anything.
 */
export const ACCOUNT_REPLIES = Object.freeze({
  status: members =>
    members.person === 'none'
      ? readRecord(members, { person: oneOf(['none']) })
      : readRecord(members, { person: oneOf(['bound']), accountId: isUuid, issuer: isOrigin }),
  challenge: members =>
    readRecord(members, {
      audience: oneOf([LOCAL_SIGN_IN_AUDIENCE]),
      windowJkt: isHandle,
      requestId: isHandle,
      expiresInSeconds: whole(1, 600),
    }),
  'sign-in': members => {
    if (members.outcome === 'pending') {
      return readRecord(members, {
        outcome: oneOf(['pending']),
        pendingId: isHandle,
        accountId: isUuid,
        deviceId: isUuid,
        expiresInSeconds: whole(1, 3600),
      });
    }
    return members.outcome === 'reconnected'
      ? readRecord(members, { outcome: oneOf(['reconnected']), ...DEVICES })
      : completedSignIn(members);
  },
  confirm: completedSignIn,
  cancel: members => readRecord(members, { cancelled: oneOf([true]) }),
  unlock: members => readRecord(members, { session: isSession }),
  lock: members => readRecord(members, { revoked: whole(0, 1_000_000) }),
} satisfies { readonly [Op in AccountOp]: (members: Fields) => object | null });

export type AccountReply = {
  readonly [Op in AccountOp]: NonNullable<ReturnType<(typeof ACCOUNT_REPLIES)[Op]>>;
};
export type CompletedSignIn = AccountReply['confirm'];
export type Session = AccountReply['unlock']['session'];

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
