import {
  type ConnectionProvider,
  MICROSOFT_PERSONAL_DIRECTORY_ID,
} from '../../../shared/contracts/connection-providers.ts';
import { readRecord } from '../../../shared/strict-read.ts';
import {
  factsAmong,
  frozenAccount,
  STORED_IDENTITY,
  type StoredAccount,
  storedGrant,
} from '../connections/stored/stored-account.ts';
import {
  type FilesAccountFacts,
  filesGrantsOf,
  LOCAL_FILES_LIMITS,
  LOCAL_FILES_SCOPES,
  readAccountFacts,
} from './files-channel-protocol.ts';

/** Of work accounts alone: a personal account has no colleagues who share with it. */
const FILES_READ_ALL = 'Files.Read.All';

/** The valid record of a connected drive, frozen, or null. */
export function readFilesRecord(
  provider: ConnectionProvider,
  value: unknown,
): StoredAccount | null {
  const record = frozenAccount(readRecord(value, RECORD));
  if (record?.provider !== provider) return null;
  const { directoryId, grantedScopes } = record;
  if (possibleScopes(directoryId, grantedScopes).length < grantedScopes.length) return null;
  return readAccountFacts(filesFactsOf(record)) && record;
}

export function filesFactsOf(record: StoredAccount): FilesAccountFacts {
  const { provider } = record;
  const facts = factsAmong(LOCAL_FILES_SCOPES[provider].requested, record);
  return Object.freeze({ ...facts, grants: filesGrantsOf(provider, facts.grantedScopes) });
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

const RECORD = { ...STORED_IDENTITY, ...storedGrant(LOCAL_FILES_LIMITS.grantedScopesMaxEntries) };
