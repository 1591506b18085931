import type { Outcome } from '../../../shared/coded-error.ts';
import {
  distinctListOf,
  isAnything,
  isUuid,
  oneOf,
  readRecord,
} from '../../../shared/strict-read.ts';
import {
  type AskOf,
  answerReader,
  askReader,
  type Granted,
  refusalReader,
} from '../connections/channel/channel-reading.ts';
import {
  readAccountsReply,
  readDisconnectAsk,
  readTokenReply,
  TOKEN_ASK,
} from '../connections/channel/connection-messages.ts';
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
export type MailGranted<Op extends MailOp = MailOp> = Granted<MailReplyMembers[Op]>;
/** An answer before it has the id of its ask. */
export type MailReply<Op extends MailOp = MailOp> = Outcome<MailReplyMembers[Op], MailRefusalCode>;

const isProvider = oneOf(MAIL_PROVIDER_IDS);
const isPurpose = oneOf(MAIL_PURPOSES);
const arePurposes = distinctListOf(isPurpose);

export const parseLocalMailAsk = askReader<MailAskMembers>(LOCAL_MAIL_MESSAGE.ask, {
  list: own => readRecord(own, {}),
  connect(own) {
    const read = readRecord(own, { provider: isProvider, connectId: isUuid, purposes: isAnything });
    const purposes = readPurposes(read?.purposes);
    return read && purposes && { ...read, purposes };
  },
  'cancel-connect': own => readRecord(own, { connectId: isUuid }),
  'access-token'(own) {
    const read = readRecord(own, { ...TOKEN_ASK, purpose: isPurpose });
    return read && isAccountId(read.provider, read.accountId) ? read : null;
  },
  disconnect: own => readDisconnectAsk(own, isAccountId),
});

/** Each purpose once, mail among them; given back in their own order. */
function readPurposes(value: unknown): readonly MailPurpose[] | null {
  if (!arePurposes(value) || !value.includes('mail')) return null;
  return Object.freeze(MAIL_PURPOSES.filter(purpose => value.includes(purpose)));
}

const refusals = refusalReader<MailRefusalCode>(
  LOCAL_MAIL_MESSAGE.answer,
  'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
  LOCAL_MAIL_LIMITS.retryAfterMaxSeconds,
);
export const localMailRefusalMessage = refusals.message;

export const readLocalMailAnswer = answerReader<MailAskMembers, MailReplyMembers, MailRefusalCode>(
  LOCAL_MAIL_MESSAGE.answer,
  {
    list: own => readAccountsReply(own, readAccountFacts),
    connect(own, { provider, purposes }) {
      const account = readAccountFacts(readRecord(own, { account: isAnything })?.account);
      if (account?.provider !== provider || account.state !== 'connected') return null;
      const asked = scopesFor(provider, purposes);
      return account.grantedScopes.every(scope => asked.includes(scope)) ? { account } : null;
    },
    'cancel-connect': own => readRecord(own, {}),
    'access-token'(own, { provider, purpose, minValidityMs }, nowMs) {
      const read = readTokenReply(own, minValidityMs, nowMs);
      const grantedScopes = readGrantedScopes(provider, read?.grantedScopes);
      if (!read || !grantedScopes || !grantedPurposes(provider, grantedScopes)[purpose])
        return null;
      return { ...read, grantedScopes };
    },
    disconnect: own => readRecord(own, {}),
  },
  (raw, id) => refusals.read(raw, id, oneOf(LOCAL_MAIL_REFUSAL_CODES)),
);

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
