import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../shared/contracts/connection-providers.ts';
import { distinctListOf, nullable, oneOf, readRecord, text } from '../../../shared/strict-read.ts';
import { isHeldScope, isRefreshToken } from '../connections/tokens/grant-forms.ts';
import {
  FILES_PROVIDER_IDS,
  type FilesAccountFacts,
  type FilesProvider,
  filesGrantsOf,
  LOCAL_FILES_ACCOUNT_STATES,
  LOCAL_FILES_LIMITS,
  LOCAL_FILES_SCOPES,
  readAccountFacts,
} from './files-channel-protocol.ts';

/** A connected drive as its sealed file keeps it. */
export interface FilesRecord extends Omit<FilesAccountFacts, 'grants'> {
  /** Null only where the drive needs reconnecting. */
  readonly refreshToken: string | null;
}

/** Of work accounts alone: a personal account has no colleagues who share with it. */
const FILES_READ_ALL = 'Files.Read.All';

/** The valid record, frozen, or null. */
export function readFilesRecord(provider: FilesProvider, value: unknown): FilesRecord | null {
  const read = readRecord(value, { ...RECORD, provider: oneOf([provider]) });
  if (read === null) return null;
  const { directoryId, refreshToken, state } = read;
  if (refreshToken === null && state !== 'needs-reconnect') return null;
  const grantedScopes = Object.freeze([...read.grantedScopes]);
  if (possibleScopes(directoryId, grantedScopes).length < grantedScopes.length) return null;
  const record = Object.freeze({ ...read, grantedScopes });
  return readAccountFacts(filesFactsOf(record)) && record;
}

/** What the backend program may know of the drive: never its refresh token. */
export function filesFactsOf(record: FilesRecord): FilesAccountFacts {
  const { provider, accountId, directoryId, address, displayName, connectedAt, state } = record;
  const requested: readonly string[] = LOCAL_FILES_SCOPES[provider].requested;
  const grantedScopes = record.grantedScopes.filter(scope => requested.includes(scope));
  return Object.freeze({
    provider,
    accountId,
    directoryId,
    address,
    displayName,
    grants: filesGrantsOf(provider, grantedScopes),
    grantedScopes: Object.freeze(grantedScopes),
    connectedAt,
    state,
  });
}

/** Those that an account of this directory can grant. */
export function possibleScopes(
  directoryId: string | null,
  scopes: readonly string[],
): readonly string[] {
  return directoryId === MICROSOFT_PERSONAL_DIRECTORY_ID
    ? scopes.filter(scope => scope !== FILES_READ_ALL)
    : scopes;
}

const someText = text(Number.POSITIVE_INFINITY);

/** In the order in which the members are sealed; most of them are judged as the facts they are. */
const RECORD = {
  provider: oneOf(FILES_PROVIDER_IDS),
  accountId: someText,
  directoryId: nullable(someText),
  address: nullable(someText),
  displayName: nullable(someText),
  grantedScopes: distinctListOf(isHeldScope, LOCAL_FILES_LIMITS.grantedScopesMaxEntries),
  connectedAt: someText,
  state: oneOf(LOCAL_FILES_ACCOUNT_STATES),
  refreshToken: nullable(isRefreshToken),
};
