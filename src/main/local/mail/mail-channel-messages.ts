import type { Outcome } from '../../../shared/coded-error.ts';
import { CONNECTION_PROVIDERS } from '../../../shared/contracts/connection-providers.ts';
import {
  distinctListOf,
  type Fields,
  isAnything,
  isUuid,
  oneOf,
  readRecord,
} from '../../../shared/strict-read.ts';
import {
  type AskOf,
  channelProtocol,
  type ReadBy,
} from '../connections/channel/channel-protocol.ts';
import {
  commonAsks,
  commonReplies,
  readTokenReply,
  TOKEN_ASK,
  WAITS,
} from '../connections/channel/common-messages.ts';
import { COMMON_REFUSALS, type ConnectionCode } from '../connections/connection-codes.ts';
import {
  grantedPurposes,
  isAccountId,
  MAIL_PURPOSES,
  readAccountFacts,
  readGrantedScopes,
  scopesFor,
} from './mail-channel-protocol.ts';

const isPurpose = oneOf(MAIL_PURPOSES);
const CONNECT = {
  provider: oneOf(CONNECTION_PROVIDERS),
  /** The backend program's own name for this connect, by which it may cancel it. */
  connectId: isUuid,
  purposes: distinctListOf(isPurpose),
};

/** The members of each ask, beside `type`, `id` and `op`. */
const ASKS = {
  ...commonAsks(isAccountId),
  connect(own: Fields) {
    const read = readRecord(own, CONNECT);
    // In their own order, and the mail among them.
    const purposes = Object.freeze(MAIL_PURPOSES.filter(one => read?.purposes.includes(one)));
    return read && purposes.includes('mail') ? { ...read, purposes } : null;
  },
  'access-token'(own: Fields) {
    const read = readRecord(own, { ...TOKEN_ASK, purpose: isPurpose });
    return read && isAccountId(read.provider, read.accountId) ? read : null;
  },
};
export type MailAsks = ReadBy<typeof ASKS>;
export type MailAsk<Op extends keyof MailAsks = keyof MailAsks> = AskOf<MailAsks, Op>;

const REPLIES = {
  ...commonReplies(readAccountFacts),
  connect(own: Fields, { provider, purposes }: MailAsk<'connect'>) {
    const account = readAccountFacts(readRecord(own, { account: isAnything })?.account);
    if (account?.provider !== provider || account.state !== 'connected') return null;
    const asked = scopesFor(provider, purposes);
    return account.grantedScopes.every(scope => asked.includes(scope)) ? { account } : null;
  },
  'access-token'(own: Fields, ask: MailAsk<'access-token'>, nowMs: number) {
    const { provider, purpose, minValidityMs } = ask;
    const read = readTokenReply(own, minValidityMs, nowMs);
    const grantedScopes = readGrantedScopes(provider, read?.grantedScopes);
    if (!read || !grantedScopes || !grantedPurposes(provider, grantedScopes)[purpose]) return null;
    return { ...read, grantedScopes };
  },
};
type MailReplies = ReadBy<typeof REPLIES>;
/** An answer before it has the id of its ask. */
export type MailReply<Op extends keyof MailAsks> = Outcome<MailReplies[Op], ConnectionCode>;

/** What the backend program and the shell say to each other about mailboxes, on its port. */
export const MAIL_PROTOCOL = channelProtocol<MailAsks, MailReplies>({
  word: 'mail',
  waits: { ...WAITS.common, connect: WAITS.inBrowser },
  asks: ASKS,
  replies: REPLIES,
  refusals: () => MAIL_REFUSALS,
});

const MAIL_REFUSALS = Object.freeze([...COMMON_REFUSALS, 'CONNECT_REFUSED'] as const);

/** What the person and the computer do, by which the backend program paces its work. */
export const LOCAL_MAIL_ACTIVITY_STATES = Object.freeze([
  'active',
  'idle',
  'locked',
  'asleep',
  'offline',
  'online',
] as const);

/** What the shell tells the backend program of its own accord. */
export const LOCAL_MAIL_MESSAGE = Object.freeze({
  activity: 'kelvora-local/mail-activity',
  changed: 'kelvora-local/mail-changed',
});

export interface MailActivityNotice {
  readonly state: MailActivityState;
  /** When the person's activity entered that state. */
  readonly at: number;
}
export type MailActivityState = (typeof LOCAL_MAIL_ACTIVITY_STATES)[number];
