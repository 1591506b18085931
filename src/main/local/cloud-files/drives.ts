import type { ConnectionCode } from '../connections/connection-codes.ts';
import type { ConnectionKind } from '../connections/connection-kind.ts';
import type { ProviderError } from '../connections/providers/provider-errors.ts';
import { driveScopeVerdict, filesGrantsOf, LOCAL_FILES_SCOPES } from './files-channel-protocol.ts';
import { possibleScopes, readFilesRecord } from './files-record.ts';

/** Drives as a kind of connection. */
export const DRIVES = Object.freeze<ConnectionKind>({
  word: 'files',
  keyPurpose: 'fileConnections',
  readRecord: readFilesRecord,
  isServed: ({ offered }) => offered,
  covers: (provider, scopes) => filesGrantsOf(provider, scopes).length > 0,
  renewableScopes: ({ provider, directoryId }) =>
    possibleScopes(directoryId, LOCAL_FILES_SCOPES[provider].requested),
  // A token that opens more than the picked files is let go.
  refuseAnswer: (provider, { scope }) =>
    provider === 'google' && scope !== null && driveScopeVerdict(scope) !== 'exact'
      ? 'scope-not-drive-file'
      : null,
  codeOfEnd: error =>
    error === null
      ? 'LOCAL_FILES_SCOPES_MISSING'
      : (ORGANISATION_REFUSALS[error] ?? 'LOCAL_FILES_RECONNECT_REQUIRED'),
});

/** What it means where the code that a sign-in brought is not exchanged. */
export function exchangeRefusal(error: ProviderError): ConnectionCode {
  return ORGANISATION_REFUSALS[error] ?? 'LOCAL_FILES_FAILED';
}

/** Names in Hebrew and Arabic often hold marks of direction, which no drive's record takes. */
export function withoutMarks(name: unknown): unknown {
  return typeof name === 'string' ? name.replace(/[\u061c\u200e\u200f]/g, '') : name;
}

/** The person's organisation has to let the workspace in first. */
const ORGANISATION_REFUSALS: Partial<Record<ProviderError, ConnectionCode>> = Object.freeze({
  consent_required: 'LOCAL_FILES_ADMIN_APPROVAL_REQUIRED',
  admin_policy_enforced: 'LOCAL_FILES_BLOCKED_BY_ORGANISATION',
});
