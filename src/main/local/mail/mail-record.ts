import {
  type ConnectionProvider,
  MICROSOFT_PERSONAL_DIRECTORY_ID,
} from '../../../shared/contracts/connection-providers.ts';
import { hasExactly, nullable, readRecord, text } from '../../../shared/strict-read.ts';
import type { AccountFacts } from '../connections/channel/account-facts.ts';
import type { ConnectionKind } from '../connections/connection-kind.ts';
import {
  factsAmong,
  frozenAccount,
  STORED_IDENTITY,
  type StoredAccount,
  storedGrant,
} from '../connections/stored/stored-account.ts';
import type { MailAsks } from './mail-channel-messages.ts';
import {
  grantedPurposes,
  LOCAL_MAIL_SCOPES,
  MOST_MAIL_SCOPES,
  readAccountFacts,
} from './mail-channel-protocol.ts';

/** A connected mailbox as its sealed file keeps it. */
export interface MailRecord extends StoredAccount {
  /** The Workspace domain of a Google account, in lower case. */
  readonly hostedDomain: string | null;
}

/** The valid record, frozen, or null. */
export function readMailRecord(provider: ConnectionProvider, value: unknown): MailRecord | null {
  const given = isWithoutDomain(value) ? { ...value, hostedDomain: null } : value;
  const record = frozenAccount(readRecord(given, RECORD));
  if (record?.provider !== provider) return null;
  const { hostedDomain } = record;
  const isOwnDomain = provider === 'google' && hostedDomainOf(hostedDomain) === hostedDomain;
  if (hostedDomain !== null && !isOwnDomain) return null;
  return readAccountFacts(factsOf(record)) && record;
}

export function factsOf(record: MailRecord): AccountFacts {
  return factsAmong(LOCAL_MAIL_SCOPES[record.provider].requested, record);
}

export function isWorkAccount({ provider, directoryId, hostedDomain }: MailRecord): boolean {
  return provider === 'microsoft'
    ? directoryId !== null && directoryId !== MICROSOFT_PERSONAL_DIRECTORY_ID
    : hostedDomain !== null;
}

/** The domain in lower case, or null for what is none. */
export function hostedDomainOf(value: unknown): string | null {
  const domain = typeof value === 'string' ? value.toLowerCase() : null;
  return isHostedDomain(domain) ? domain : null;
}

const LABEL = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?';
const isHostedDomain = text(253, { pattern: new RegExp(`^${LABEL}(?:\\.${LABEL})+$`) });

const BEFORE_DOMAINS = { ...STORED_IDENTITY, ...storedGrant(MOST_MAIL_SCOPES) };
const RECORD = {
  ...STORED_IDENTITY,
  hostedDomain: nullable(text(253)),
  ...storedGrant(MOST_MAIL_SCOPES),
};

/** Written before the domain was kept. */
function isWithoutDomain(value: unknown): value is object {
  return hasExactly(value, Object.keys(BEFORE_DOMAINS));
}

/** Mailboxes as a kind of connection. */
export const MAILBOXES = Object.freeze<ConnectionKind<MailRecord, MailAsks['access-token']>>({
  word: 'mail',
  keyPurpose: 'mailConnections',
  readRecord: readMailRecord,
  // A mailbox at Microsoft stays in use where no new one could be connected.
  isServed: ({ provider, offered }) => offered || provider === 'microsoft',
  covers: (provider, scopes, ask) => grantedPurposes(provider, scopes)[ask?.purpose ?? 'mail'],
  renewableScopes: ({ provider }) => LOCAL_MAIL_SCOPES[provider].requested,
  codeOfEnd: () => 'LOCAL_MAIL_RECONNECT_REQUIRED',
});
