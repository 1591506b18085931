import type { ConnectionProvider } from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { CONTROL_OR_DIRECTION, isRecord, text } from '../../../shared/strict-read.ts';
import {
  type AccountFacts,
  accountReading,
  googleScope,
} from '../connections/channel/account-facts.ts';

/** What a drive lets the workspace read: the person's own files, shared ones too, or picked ones. */
type FilesGrant = 'own' | 'shared' | 'picked';
/** What is asked for on a sign-in page; files are picked on a page of their own. */
export type FilesConnectGrant = Exclude<FilesGrant, 'picked'>;

const FILES_GRANTS_OF_PROVIDER: Readonly<Record<ConnectionProvider, readonly FilesGrant[]>> =
  deepFreeze({ microsoft: ['own', 'shared'], google: ['picked'] });

export const LOCAL_FILES_LIMITS = Object.freeze({
  grantedScopesMaxEntries: 16,
  pickedFileIdsMax: 100,
  pickedFileIdsOverLimitMax: 10_000,
  pickMimeTypesMax: 20,
});

interface FilesScopes {
  /** All that is ever asked for. */
  readonly requested: readonly string[];
  /** What the browser step of each grant asks for. */
  readonly steps: Readonly<Partial<Record<FilesGrant, readonly string[]>>>;
  /** What makes up each grant. */
  readonly needed: Readonly<Partial<Record<FilesGrant, readonly string[]>>>;
}

const OWN_SCOPES = ['openid', 'profile', 'offline_access', 'User.Read', 'Files.ReadWrite'];
const SHARED_SCOPES = [...OWN_SCOPES, 'Files.Read.All'];
const DRIVE_FILE = googleScope('drive.file');
const PICKED_SCOPES = [DRIVE_FILE];

export const LOCAL_FILES_SCOPES = deepFreeze({
  microsoft: {
    requested: SHARED_SCOPES,
    steps: { own: OWN_SCOPES, shared: SHARED_SCOPES },
    needed: { own: ['Files.ReadWrite'], shared: ['Files.ReadWrite', 'Files.Read.All'] },
  },
  google: {
    requested: PICKED_SCOPES,
    steps: { picked: PICKED_SCOPES },
    needed: { picked: PICKED_SCOPES },
  },
} satisfies Record<ConnectionProvider, FilesScopes>);

/** What the granted scopes let the workspace read, in the provider's order. */
export function filesGrantsOf(
  provider: ConnectionProvider,
  grantedScopes: readonly string[],
): readonly FilesGrant[] {
  const { needed }: FilesScopes = LOCAL_FILES_SCOPES[provider];
  return Object.freeze(
    FILES_GRANTS_OF_PROVIDER[provider].filter(grant =>
      needed[grant]?.every(scope => grantedScopes.includes(scope)),
    ),
  );
}

/** Whether Google let the workspace at the picked files and nothing else: it has to say so. */
export function driveScopeVerdict(scope: string | null): 'exact' | 'wider' | 'missing' {
  const names = scope?.split(/\s+/).filter(name => name !== '') ?? [];
  if (names.length > 0 && !names.includes(DRIVE_FILE)) return 'missing';
  return names.length === 1 ? 'exact' : 'wider';
}

/** What the backend program is told of a connected drive. */
export interface FilesAccountFacts extends AccountFacts {
  readonly grants: readonly FilesGrant[];
}

export const { isAccountId, readGrantedScopes, readFacts } = accountReading({
  unsafe: CONTROL_OR_DIRECTION,
  googleId: /^[\w-]+$/,
  requested: { microsoft: SHARED_SCOPES, google: PICKED_SCOPES },
  mostScopes: LOCAL_FILES_LIMITS.grantedScopesMaxEntries,
});

/** A connection may hold no other scopes than the allowed ones: all that are ever asked for. */
export function readAccountFacts(
  value: unknown,
  allowedScopes?: readonly string[],
): FilesAccountFacts | null {
  if (!isRecord(value)) return null;
  const { grants, ...own } = value;
  const facts = readFacts(own, allowedScopes);
  const given = facts ? filesGrantsOf(facts.provider, facts.grantedScopes) : [];
  return facts && given.length > 0 && isSameList(grants, given)
    ? Object.freeze({ ...facts, grants: given })
    : null;
}

export function isSameList(one: unknown, other: readonly unknown[]): boolean {
  return (
    Array.isArray(one) &&
    one.length === other.length &&
    other.every((item, index) => item === one[index])
  );
}

export const isGooglePickedFileId = text(200, { least: 10, pattern: /^[\w-]+$/ });
