import type { Outcome } from '../../../shared/coded-error.ts';
import {
  type Fields,
  isAnything,
  isBoolean,
  isRecord,
  isUuid,
  listOf,
  oneOf,
  readRecord,
  text,
  whole,
} from '../../../shared/strict-read.ts';
import {
  type AskOf,
  askReader,
  type ChannelRefusal,
  LATEST_TIME_MS,
  refusalReader,
} from '../connections/channel/channel-reading.ts';
import { isAccessToken } from '../connections/tokens/grant-forms.ts';
import {
  grantedPurposes,
  isAccountId,
  LOCAL_MAIL_LIMITS,
  LOCAL_MAIL_MESSAGE,
  LOCAL_MAIL_REFUSAL_CODES,
  LOCAL_MAIL_SHELL_LIMIT_MS,
  MAIL_PROVIDER_IDS,
  MAIL_PURPOSES,
  type MailAccountFacts,
  type MailActivityState,
  type MailChangedState,
  type MailOp,
  type MailProvider,
  type MailPurpose,
  type MailRefusalCode,
  readAccountFacts,
  readGrantedScopes,
  scopesFor,
} from './mail-channel-protocol.ts';

type Nothing = Readonly<Record<never, never>>;

/** The members of each ask, beside `type`, `id` and `op`. */
export interface MailAskMembers {
  readonly list: Nothing;
  readonly connect: Readonly<{
    provider: MailProvider;
    /** The backend program's own name for this connect, by which it may cancel it. */
    connectId: string;
    purposes: readonly MailPurpose[];
  }>;
  readonly 'cancel-connect': Readonly<{ connectId: string }>;
  readonly 'access-token': Readonly<{
    provider: MailProvider;
    accountId: string;
    purpose: MailPurpose;
    minValidityMs: number;
  }>;
  readonly disconnect: Readonly<{
    provider: MailProvider;
    accountId: string;
    revokeAtProvider: boolean;
  }>;
}
export type MailAsk<Op extends MailOp = MailOp> = AskOf<Pick<MailAskMembers, Op>>;

/** The members of each granted answer, beside `type`, `id` and `ok`. */
export interface MailReplyMembers {
  readonly list: Readonly<{ accounts: readonly MailAccountFacts[] }>;
  readonly connect: Readonly<{ account: MailAccountFacts }>;
  readonly 'cancel-connect': Nothing;
  readonly 'access-token': Readonly<{
    accessToken: string;
    expiresAt: number;
    grantedScopes: readonly string[];
  }>;
  readonly disconnect: Nothing;
}
export type MailGranted<Op extends MailOp = MailOp> = Readonly<{ id: number; ok: true }> &
  MailReplyMembers[Op];
/** An answer before it has the id of its ask. */
export type MailReply<Op extends MailOp = MailOp> = Outcome<MailReplyMembers[Op], MailRefusalCode>;
export type MailRefusal = ChannelRefusal<MailRefusalCode>;
export type MailAnswer<Op extends MailOp = MailOp> = MailGranted<Op> | MailRefusal;

const isProvider = oneOf(MAIL_PROVIDER_IDS);
const isPurpose = oneOf(MAIL_PURPOSES);
const ACCOUNT = { provider: isProvider, accountId: text(LOCAL_MAIL_LIMITS.accountIdMaxChars) };

export const parseLocalMailAsk = askReader<MailAskMembers>(LOCAL_MAIL_MESSAGE.ask, {
  list: own => readRecord(own, {}),
  connect(own) {
    const read = readRecord(own, { provider: isProvider, connectId: isUuid, purposes: isAnything });
    const purposes = readPurposes(read?.purposes);
    return read && purposes && { ...read, purposes };
  },
  'cancel-connect': own => readRecord(own, { connectId: isUuid }),
  'access-token'(own) {
    const { minValidityMinMs, minValidityMaxMs } = LOCAL_MAIL_LIMITS;
    const minValidityMs = whole(minValidityMinMs, minValidityMaxMs);
    const read = readRecord(own, { ...ACCOUNT, purpose: isPurpose, minValidityMs });
    return read && isAccountId(read.provider, read.accountId) ? read : null;
  },
  disconnect(own) {
    const read = readRecord(own, { ...ACCOUNT, revokeAtProvider: isBoolean });
    if (!read || !isAccountId(read.provider, read.accountId)) return null;
    // Microsoft has no address at which a grant could be revoked.
    return read.provider === 'microsoft' && read.revokeAtProvider ? null : read;
  },
});

/** Each purpose once, mail among them; given back in their own order. */
function readPurposes(value: unknown): readonly MailPurpose[] | null {
  const isPurposes = listOf(isPurpose, MAIL_PURPOSES.length);
  if (!isPurposes(value) || !value.includes('mail')) return null;
  return new Set(value).size === value.length
    ? Object.freeze(MAIL_PURPOSES.filter(purpose => value.includes(purpose)))
    : null;
}

/**
 * Reads the answer to an ask; null where anything in it breaks its form. The shell applies it to
 * its own answers too, so that none leaves that the backend program would not read.
 */
export function readLocalMailAnswer<Op extends MailOp>(
  ask: MailAsk<Op>,
  raw: unknown,
  nowMs: number,
): MailAnswer<Op> | null {
  if (!isRecord(raw) || raw.type !== LOCAL_MAIL_MESSAGE.answer || raw.id !== ask.id) return null;
  if (raw.ok === false) return readRefusal(raw, ask.id);
  if (raw.ok !== true) return null;
  const { type: _, id: __, ok: ___, ...own } = raw;
  const members = REPLIES[ask.op](own, ask, nowMs);
  if (members === null) return null;
  return Object.freeze<MailGranted<Op>>({ id: ask.id, ok: true, ...members });
}

const REPLIES: {
  readonly [Op in MailOp]: (
    own: Fields,
    ask: MailAsk<Op>,
    nowMs: number,
  ) => MailReplyMembers[Op] | null;
} = Object.freeze({
  list(own) {
    const accounts = readRecord(own, { accounts: isShortList })?.accounts.map(readAccountFacts);
    if (!accounts?.every(facts => facts !== null)) return null;
    const providers = new Set(accounts.map(({ provider }) => provider));
    return providers.size === accounts.length ? { accounts: Object.freeze(accounts) } : null;
  },
  connect(own, { provider, purposes }) {
    const account = readAccountFacts(readRecord(own, { account: isAnything })?.account);
    if (account?.provider !== provider || account.state !== 'connected') return null;
    const asked = scopesFor(provider, purposes);
    return account.grantedScopes.every(scope => asked.includes(scope)) ? { account } : null;
  },
  'cancel-connect': own => readRecord(own, {}),
  'access-token'(own, { provider, purpose, minValidityMs }, nowMs) {
    const read = readRecord(own, {
      accessToken: isAccessToken,
      expiresAt: whole(0, LATEST_TIME_MS),
      grantedScopes: isAnything,
    });
    const grantedScopes = readGrantedScopes(provider, read?.grantedScopes);
    if (!read || !grantedScopes || !grantedPurposes(provider, grantedScopes)[purpose]) return null;
    const validMs = read.expiresAt - nowMs;
    return validMs >= minValidityMs && validMs <= LOCAL_MAIL_LIMITS.accessTokenLifetimeMaxMs
      ? { ...read, grantedScopes }
      : null;
  },
  disconnect: own => readRecord(own, {}),
});

const isShortList = listOf(isAnything, MAIL_PROVIDER_IDS.length);

const refusals = refusalReader<MailRefusalCode>(
  LOCAL_MAIL_MESSAGE.answer,
  'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
  LOCAL_MAIL_LIMITS.retryAfterMaxSeconds,
);

function readRefusal(raw: unknown, id: number): MailRefusal | null {
  return refusals.read(raw, id, oneOf(LOCAL_MAIL_REFUSAL_CODES));
}

export const localMailRefusalMessage = refusals.message;

function localMailAnswerMessage<Answer extends MailGranted>(answer: Answer) {
  return { type: LOCAL_MAIL_MESSAGE.answer, ...answer };
}

/** What the shell's end of the channel needs of all this. */
export const MAIL_PROTOCOL = Object.freeze({
  askType: LOCAL_MAIL_MESSAGE.ask,
  parseAsk: parseLocalMailAsk,
  readAnswer: readLocalMailAnswer,
  answerMessage: localMailAnswerMessage,
  refusalMessage: localMailRefusalMessage,
  asksInFlightMax: LOCAL_MAIL_LIMITS.asksInFlightMax,
  limitsMs: LOCAL_MAIL_SHELL_LIMIT_MS,
  invalid: 'LOCAL_MAIL_REQUEST_INVALID',
  failed: 'LOCAL_MAIL_FAILED',
} as const);

export interface MailActivityNotice {
  readonly state: MailActivityState;
  /** When the person's activity entered that state. */
  readonly at: number;
}

export function localMailActivityMessage({ state, at }: MailActivityNotice) {
  return { type: LOCAL_MAIL_MESSAGE.activity, state, at };
}

export interface MailChange {
  readonly provider: MailProvider;
  readonly accountId: string;
  readonly state: MailChangedState;
}

export function localMailChangedMessage({ provider, accountId, state }: MailChange) {
  return { type: LOCAL_MAIL_MESSAGE.changed, provider, accountId, state };
}
