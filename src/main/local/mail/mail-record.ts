import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../shared/contracts/connection-providers.ts';
import {
  distinctListOf,
  hasExactly,
  nullable,
  oneOf,
  readRecord,
  text,
} from '../../../shared/strict-read.ts';
import { isHeldScope, isRefreshToken } from '../connections/tokens/grant-forms.ts';
import {
  LOCAL_MAIL_ACCOUNT_STATES,
  LOCAL_MAIL_LIMITS,
  LOCAL_MAIL_SCOPES,
  MAIL_PROVIDER_IDS,
  type MailAccountFacts,
  type MailProvider,
  readAccountFacts,
} from './mail-channel-protocol.ts';

/** A connected mailbox as its sealed file keeps it. */
export interface MailRecord extends MailAccountFacts {
  /** The Workspace domain of a Google account, in lower case. */
  readonly hostedDomain: string | null;
  /** Null only where the mailbox needs reconnecting. */
  readonly refreshToken: string | null;
}

/** The valid record, frozen, or null. */
export function readMailRecord(provider: MailProvider, value: unknown): MailRecord | null {
  const read = readRecord(isWithoutDomain(value) ? { ...value, hostedDomain: null } : value, {
    ...RECORD,
    provider: oneOf([provider]),
  });
  if (read === null) return null;
  const { hostedDomain, refreshToken, state } = read;
  const isOwnDomain = provider === 'google' && hostedDomainOf(hostedDomain) === hostedDomain;
  if (hostedDomain !== null && !isOwnDomain) return null;
  if (refreshToken === null && state !== 'needs-reconnect') return null;
  const grantedScopes = Object.freeze([...read.grantedScopes]);
  const record = Object.freeze({ ...read, grantedScopes });
  return readAccountFacts(factsOf(record)) && record;
}

/** What the backend program may know of the mailbox: never its refresh token. */
export function factsOf(record: MailRecord): MailAccountFacts {
  const { provider, accountId, directoryId, address, displayName, connectedAt, state } = record;
  const { requested } = LOCAL_MAIL_SCOPES[provider];
  const grantedScopes = record.grantedScopes.filter(scope => requested.includes(scope));
  return Object.freeze({
    provider,
    accountId,
    directoryId,
    address,
    displayName,
    grantedScopes: Object.freeze(grantedScopes),
    connectedAt,
    state,
  });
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

const someText = text(Number.POSITIVE_INFINITY);

/** In the order in which the members are sealed; most of them are judged as the facts they are. */
const RECORD = {
  provider: oneOf(MAIL_PROVIDER_IDS),
  accountId: someText,
  directoryId: nullable(someText),
  hostedDomain: nullable(someText),
  address: someText,
  displayName: nullable(someText),
  grantedScopes: distinctListOf(isHeldScope, LOCAL_MAIL_LIMITS.grantedScopesMaxEntries),
  connectedAt: someText,
  state: oneOf(LOCAL_MAIL_ACCOUNT_STATES),
  refreshToken: nullable(isRefreshToken),
};

/** Written before the domain was kept. */
function isWithoutDomain(value: unknown): value is object {
  return hasExactly(
    value,
    Object.keys(RECORD).filter(name => name !== 'hostedDomain'),
  );
}
