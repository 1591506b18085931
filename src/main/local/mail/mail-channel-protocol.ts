import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
  MICROSOFT_PERSONAL_DIRECTORY_ID,
} from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { recordOf } from '../../../shared/record-of.ts';
import {
  distinctListOf,
  type Guard,
  isInstant,
  isUuid,
  listOf,
  nullable,
  oneOf,
  readRecord,
  text,
} from '../../../shared/strict-read.ts';
import { googleScope, isAddressShaped, isVisibleName } from '../connections/account-facts.ts';
import { CONNECTION_LIMITS } from '../connections/channel/connection-messages.ts';

/** What the backend program and the shell say to each other about mailboxes, on its port. */
export const LOCAL_MAIL_MESSAGE = Object.freeze({
  ask: 'kelvora-local/mail-ask',
  answer: 'kelvora-local/mail-answer',
  activity: 'kelvora-local/mail-activity',
  changed: 'kelvora-local/mail-changed',
});

export const MAIL_PROVIDER_IDS = CONNECTION_PROVIDERS;
export type MailProvider = ConnectionProvider;

export const MAIL_PURPOSES = Object.freeze(['mail', 'calendar', 'contacts', 'colleagues'] as const);
export type MailPurpose = (typeof MAIL_PURPOSES)[number];

const LOCAL_MAIL_OPS = Object.freeze([
  'list',
  'connect',
  'cancel-connect',
  'access-token',
  'disconnect',
] as const);
export type MailOp = (typeof LOCAL_MAIL_OPS)[number];

export const LOCAL_MAIL_ACCOUNT_STATES = Object.freeze(['connected', 'needs-reconnect'] as const);
export type MailAccountState = (typeof LOCAL_MAIL_ACCOUNT_STATES)[number];

/** What the person and the computer do, by which the backend program paces its work. */
export const LOCAL_MAIL_ACTIVITY_STATES = Object.freeze([
  'active',
  'idle',
  'locked',
  'asleep',
  'offline',
  'online',
] as const);
export type MailActivityState = (typeof LOCAL_MAIL_ACTIVITY_STATES)[number];

const LOCAL_MAIL_CHANGED_STATES = Object.freeze(['needs-reconnect', 'removed'] as const);
export type MailChangedState = (typeof LOCAL_MAIL_CHANGED_STATES)[number];

export const LOCAL_MAIL_REFUSAL_CODES = Object.freeze([
  'LOCAL_MAIL_REQUEST_INVALID',
  'LOCAL_MAIL_NOT_READY',
  'LOCAL_MAIL_NOT_CONNECTED',
  'LOCAL_MAIL_ACCOUNT_EXISTS',
  'LOCAL_MAIL_OTHER_ACCOUNT',
  'LOCAL_MAIL_SCOPES_MISSING',
  'LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED',
  'LOCAL_MAIL_CONNECT_CANCELLED',
  'LOCAL_MAIL_CONNECT_TIMEOUT',
  'LOCAL_MAIL_CONNECT_REFUSED',
  'LOCAL_MAIL_RECONNECT_REQUIRED',
  'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
  'LOCAL_MAIL_FAILED',
] as const);
export type MailRefusalCode = (typeof LOCAL_MAIL_REFUSAL_CODES)[number];

/** The failures that only the asking side meets; no answer carries them. */
export type MailChannelCode =
  'LOCAL_MAIL_UNREACHABLE' | 'LOCAL_MAIL_TIMEOUT' | 'LOCAL_MAIL_ANSWER_INVALID' | 'LOCAL_MAIL_BUSY';

/** How long the backend program waits for an answer. */
export const LOCAL_MAIL_ASK_TIMEOUT_MS: Readonly<Record<MailOp, number>> = Object.freeze({
  list: 10_000,
  connect: 600_000,
  'cancel-connect': 10_000,
  'access-token': 30_000,
  disconnect: 10_000,
});

/** When the shell answers by itself: always before the backend program gives up. */
export const LOCAL_MAIL_SHELL_LIMIT_MS: Readonly<Record<MailOp, number>> = Object.freeze({
  list: 5_000,
  connect: 540_000,
  'cancel-connect': 5_000,
  'access-token': 20_000,
  disconnect: 8_000,
});

export const LOCAL_MAIL_LIMITS = Object.freeze({
  ...CONNECTION_LIMITS,
  grantedScopesMaxEntries: 32,
  activityMinIntervalMs: 1_000,
});

type ScopeList = 'requested' | 'contactsOptional' | MailPurpose;

/** What a connect asks of each provider, in this order, and what each purpose needs of it. */
export const LOCAL_MAIL_SCOPES: Readonly<
  Record<MailProvider, Readonly<Record<ScopeList, readonly string[]>>>
> = deepFreeze({
  microsoft: {
    requested: [
      'openid',
      'profile',
      'email',
      'offline_access',
      'User.Read',
      'Mail.ReadWrite',
      'Mail.Send',
      'Calendars.ReadWrite',
      'Contacts.ReadWrite',
      'User.ReadBasic.All',
    ],
    mail: ['Mail.ReadWrite', 'Mail.Send'],
    calendar: ['Calendars.ReadWrite'],
    contacts: ['Contacts.ReadWrite'],
    contactsOptional: [],
    colleagues: ['User.ReadBasic.All'],
  },
  google: {
    requested: [
      'openid',
      ...[
        'userinfo.email',
        'gmail.modify',
        'calendar.events',
        'contacts',
        'contacts.other.readonly',
        'directory.readonly',
      ].map(googleScope),
    ],
    mail: [googleScope('gmail.modify')],
    calendar: [googleScope('calendar.events')],
    contacts: [googleScope('contacts')],
    contactsOptional: [googleScope('contacts.other.readonly')],
    colleagues: [googleScope('directory.readonly')],
  },
});

/** What the backend program is told of a connected mailbox. */
export interface MailAccountFacts {
  readonly provider: MailProvider;
  readonly accountId: string;
  /** The directory of a Microsoft account. */
  readonly directoryId: string | null;
  readonly address: string;
  readonly displayName: string | null;
  readonly grantedScopes: readonly string[];
  readonly connectedAt: string;
  readonly state: MailAccountState;
}

export function readAccountFacts(value: unknown): MailAccountFacts | null {
  const facts = readRecord(value, ACCOUNT_FACTS);
  if (facts === null) return null;
  const { provider, accountId, directoryId } = facts;
  const grantedScopes = readGrantedScopes(provider, facts.grantedScopes);
  if (grantedScopes === null || !grantedPurposes(provider, grantedScopes).mail) return null;
  if (!isAccountId(provider, accountId)) return null;
  if ((directoryId === null) !== (provider === 'google')) return null;
  const hasColleagues = LOCAL_MAIL_SCOPES[provider].colleagues.some(scope =>
    grantedScopes.includes(scope),
  );
  if (directoryId === MICROSOFT_PERSONAL_DIRECTORY_ID && hasColleagues) return null;
  return Object.freeze({ ...facts, grantedScopes });
}

/** Only scopes that a connect asks for, each once and in its own spelling. */
export function readGrantedScopes(
  provider: MailProvider,
  value: unknown,
): readonly string[] | null {
  const isGranted = distinctListOf(
    oneOf(LOCAL_MAIL_SCOPES[provider].requested),
    LOCAL_MAIL_LIMITS.grantedScopesMaxEntries,
  );
  return isGranted(value) ? Object.freeze([...value]) : null;
}

/** Which purposes the granted scopes cover. */
export function grantedPurposes(
  provider: MailProvider,
  grantedScopes: readonly string[],
): Readonly<Record<MailPurpose, boolean>> {
  const scopes = LOCAL_MAIL_SCOPES[provider];
  return Object.freeze(
    recordOf(MAIL_PURPOSES, purpose =>
      scopes[purpose].every(scope => grantedScopes.includes(scope)),
    ),
  );
}

/** What a connect for these purposes asks of the provider. */
export function scopesFor(
  provider: MailProvider,
  purposes: readonly MailPurpose[],
): readonly string[] {
  const { requested, contactsOptional, ...scopes } = LOCAL_MAIL_SCOPES[provider];
  const all = { ...scopes, contacts: [...scopes.contacts, ...contactsOptional] };
  const unasked = MAIL_PURPOSES.filter(purpose => !purposes.includes(purpose));
  return Object.freeze(
    requested.filter(scope => !unasked.some(purpose => all[purpose].includes(scope))),
  );
}

export function isAccountId(provider: MailProvider, value: unknown): value is string {
  return provider === 'microsoft' ? isUuid(value) : isGoogleSubject(value);
}

/** Unlike a drive's, a mailbox's texts may hold single marks of direction, as Hebrew names often do. */
function hasUnsafeCharacter(value: string): boolean {
  return /[\p{Cc}\u2028-\u202e\u2066-\u2069]/u.test(value);
}

const isMailAddress: Guard<string> = (value): value is string =>
  isAddressShaped(value) && !hasUnsafeCharacter(value);

const isDisplayName: Guard<string> = (value): value is string =>
  isVisibleName(value) && !hasUnsafeCharacter(value);

const isGoogleSubject = text(LOCAL_MAIL_LIMITS.accountIdMaxChars, { pattern: /^[A-Za-z0-9._-]+$/ });

const ACCOUNT_FACTS = {
  provider: oneOf(MAIL_PROVIDER_IDS),
  accountId: text(LOCAL_MAIL_LIMITS.accountIdMaxChars),
  directoryId: nullable(isUuid),
  address: isMailAddress,
  displayName: nullable(isDisplayName),
  grantedScopes: listOf(text(LOCAL_MAIL_LIMITS.scopeMaxChars)),
  connectedAt: isInstant,
  state: oneOf(LOCAL_MAIL_ACCOUNT_STATES),
};
