import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import {
  CONTROL_OR_DIRECTION,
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

/** What the backend program and the shell say to each other about drives and open documents. */
export const LOCAL_FILES_MESSAGE = Object.freeze({
  ask: 'kelvora-local/files-ask',
  answer: 'kelvora-local/files-answer',
  notice: 'kelvora-local/files-notice',
});

/** OneDrive and Google Drive. */
export const FILES_PROVIDER_IDS = CONNECTION_PROVIDERS;
export type FilesProvider = ConnectionProvider;

/** What a drive lets the workspace read: the person's own files, shared ones too, or picked ones. */
const FILES_GRANTS = Object.freeze(['own', 'shared', 'picked'] as const);
export type FilesGrant = (typeof FILES_GRANTS)[number];
/** What is asked for on a sign-in page; files are picked on a page of their own. */
export type FilesConnectGrant = Exclude<FilesGrant, 'picked'>;

const FILES_GRANTS_OF_PROVIDER: Readonly<Record<FilesProvider, readonly FilesGrant[]>> = deepFreeze(
  { microsoft: ['own', 'shared'], google: ['picked'] },
);

const LOCAL_FILES_OPS = Object.freeze([
  'list',
  'connect',
  'pick',
  'cancel-connect',
  'access-token',
  'disconnect',
  'open-working-copy',
  'probe-working-copy',
  'close-working-copy',
] as const);
export type FilesOp = (typeof LOCAL_FILES_OPS)[number];

export const LOCAL_FILES_ACCOUNT_STATES = Object.freeze(['connected', 'needs-reconnect'] as const);

export const LOCAL_FILES_CHANGED_STATES = Object.freeze(['needs-reconnect', 'removed'] as const);

/** Of the workspace's windows: open documents are left alone while they are covered. */
export const LOCAL_FILES_COVER_STATES = Object.freeze(['covered', 'uncovered'] as const);

export const LOCAL_FILES_REFUSAL_CODES = Object.freeze([
  'LOCAL_FILES_REQUEST_INVALID',
  'LOCAL_FILES_NOT_READY',
  'LOCAL_FILES_NOT_CONNECTED',
  'LOCAL_FILES_ACCOUNT_EXISTS',
  'LOCAL_FILES_OTHER_ACCOUNT',
  'LOCAL_FILES_SCOPES_MISSING',
  'LOCAL_FILES_ADMIN_APPROVAL_REQUIRED',
  'LOCAL_FILES_BLOCKED_BY_ORGANISATION',
  'LOCAL_FILES_CONNECT_CANCELLED',
  'LOCAL_FILES_CONNECT_TIMEOUT',
  'LOCAL_FILES_RECONNECT_REQUIRED',
  'LOCAL_FILES_PROVIDER_UNAVAILABLE',
  'LOCAL_FILES_NO_PROGRAM',
  'LOCAL_FILES_PATH_REFUSED',
  'LOCAL_FILES_FAILED',
] as const);
export type FilesRefusalCode = (typeof LOCAL_FILES_REFUSAL_CODES)[number];

const ALWAYS = ['LOCAL_FILES_REQUEST_INVALID', 'LOCAL_FILES_FAILED'] as const;
const OF_A_GRANT = [
  'LOCAL_FILES_NOT_READY',
  'LOCAL_FILES_SCOPES_MISSING',
  'LOCAL_FILES_ADMIN_APPROVAL_REQUIRED',
  'LOCAL_FILES_BLOCKED_BY_ORGANISATION',
  'LOCAL_FILES_PROVIDER_UNAVAILABLE',
] as const;
const OF_A_BROWSER_STEP = [
  ...OF_A_GRANT,
  'LOCAL_FILES_OTHER_ACCOUNT',
  'LOCAL_FILES_CONNECT_CANCELLED',
  'LOCAL_FILES_CONNECT_TIMEOUT',
] as const;

/** An answer with any other code is none. */
export const LOCAL_FILES_REFUSALS_BY_OP: Readonly<Record<FilesOp, readonly FilesRefusalCode[]>> =
  deepFreeze({
    list: [...ALWAYS, 'LOCAL_FILES_NOT_READY'],
    connect: [
      ...ALWAYS,
      ...OF_A_BROWSER_STEP,
      'LOCAL_FILES_NOT_CONNECTED',
      'LOCAL_FILES_ACCOUNT_EXISTS',
    ],
    pick: [...ALWAYS, ...OF_A_BROWSER_STEP],
    'cancel-connect': [...ALWAYS],
    'access-token': [
      ...ALWAYS,
      ...OF_A_GRANT,
      'LOCAL_FILES_NOT_CONNECTED',
      'LOCAL_FILES_RECONNECT_REQUIRED',
    ],
    disconnect: [
      ...ALWAYS,
      'LOCAL_FILES_NOT_READY',
      'LOCAL_FILES_OTHER_ACCOUNT',
      'LOCAL_FILES_PROVIDER_UNAVAILABLE',
    ],
    'open-working-copy': [
      ...ALWAYS,
      'LOCAL_FILES_NOT_READY',
      'LOCAL_FILES_NO_PROGRAM',
      'LOCAL_FILES_PATH_REFUSED',
    ],
    'probe-working-copy': [...ALWAYS, 'LOCAL_FILES_NOT_READY', 'LOCAL_FILES_PATH_REFUSED'],
    'close-working-copy': [...ALWAYS],
  });

/** The failures that only the asking side meets; no answer carries them. */
export type FilesChannelCode =
  | 'LOCAL_FILES_UNREACHABLE'
  | 'LOCAL_FILES_TIMEOUT'
  | 'LOCAL_FILES_ANSWER_INVALID'
  | 'LOCAL_FILES_BUSY';

/** How long the backend program waits for an answer. */
export const LOCAL_FILES_ASK_TIMEOUT_MS: Readonly<Record<FilesOp, number>> = Object.freeze({
  list: 10_000,
  connect: 600_000,
  pick: 600_000,
  'cancel-connect': 10_000,
  'access-token': 30_000,
  disconnect: 10_000,
  'open-working-copy': 300_000,
  'probe-working-copy': 10_000,
  'close-working-copy': 10_000,
});

/** When the shell answers by itself: always before the backend program gives up. */
export const LOCAL_FILES_SHELL_LIMIT_MS: Readonly<Record<FilesOp, number>> = Object.freeze({
  list: 5_000,
  connect: 540_000,
  pick: 540_000,
  'cancel-connect': 5_000,
  'access-token': 20_000,
  disconnect: 8_000,
  'open-working-copy': 290_000,
  'probe-working-copy': 5_000,
  'close-working-copy': 5_000,
});

export const LOCAL_FILES_LIMITS = Object.freeze({
  ...CONNECTION_LIMITS,
  grantedScopesMaxEntries: 16,
  pickedFileIdsMax: 100,
  pickedFileIdMinChars: 10,
  pickedFileIdMaxChars: 200,
  pickedFileIdsOverLimitMax: 10_000,
  pickMimeTypesMax: 20,
  mimeTypeMaxChars: 255,
  relativePathMaxChars: 300,
  workingCopyNameMaxUtf8Bytes: 255,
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
} satisfies Record<FilesProvider, FilesScopes>);

/** What the granted scopes let the workspace read, in the provider's order. */
export function filesGrantsOf(
  provider: FilesProvider,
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
export interface FilesAccountFacts {
  readonly provider: FilesProvider;
  readonly accountId: string;
  /** The directory of a Microsoft account. */
  readonly directoryId: string | null;
  readonly address: string | null;
  readonly displayName: string | null;
  readonly grants: readonly FilesGrant[];
  readonly grantedScopes: readonly string[];
  readonly connectedAt: string;
  readonly state: (typeof LOCAL_FILES_ACCOUNT_STATES)[number];
}

/** A connection may hold no other scopes than the allowed ones: all that are ever asked for. */
export function readAccountFacts(
  value: unknown,
  allowedScopes?: readonly string[],
): FilesAccountFacts | null {
  const facts = readRecord(value, ACCOUNT_FACTS);
  if (facts === null) return null;
  const { provider, accountId, directoryId } = facts;
  if (!isAccountId(provider, accountId)) return null;
  if ((directoryId === null) !== (provider === 'google')) return null;
  const grantedScopes = readGrantedScopes(provider, facts.grantedScopes, allowedScopes);
  if (grantedScopes === null) return null;
  const grants = filesGrantsOf(provider, grantedScopes);
  return grants.length > 0 && isSameList(facts.grants, grants)
    ? Object.freeze({ ...facts, grants, grantedScopes })
    : null;
}

/** Only scopes that are asked for, each once and in its own spelling. */
export function readGrantedScopes(
  provider: FilesProvider,
  value: unknown,
  allowed: readonly string[] = LOCAL_FILES_SCOPES[provider].requested,
): readonly string[] | null {
  const { requested }: FilesScopes = LOCAL_FILES_SCOPES[provider];
  const isGranted = distinctListOf(
    oneOf(requested.filter(scope => allowed.includes(scope))),
    LOCAL_FILES_LIMITS.grantedScopesMaxEntries,
  );
  return isGranted(value) ? Object.freeze([...value]) : null;
}

export function isAccountId(provider: FilesProvider, value: unknown): value is string {
  return provider === 'microsoft' ? isUuid(value) : isDrivePermissionId(value);
}

export const isGooglePickedFileId = text(LOCAL_FILES_LIMITS.pickedFileIdMaxChars, {
  least: LOCAL_FILES_LIMITS.pickedFileIdMinChars,
  pattern: /^[\w-]+$/,
});

export function isSameList(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((item, index) => item === other[index]);
}

const isDrivePermissionId = text(LOCAL_FILES_LIMITS.accountIdMaxChars, { pattern: /^[\w-]+$/ });

const isAccountAddress: Guard<string> = (value): value is string =>
  isAddressShaped(value) && !CONTROL_OR_DIRECTION.test(value);
const isDisplayName: Guard<string> = (value): value is string =>
  isVisibleName(value) && !CONTROL_OR_DIRECTION.test(value);

const ACCOUNT_FACTS = {
  provider: oneOf(FILES_PROVIDER_IDS),
  accountId: text(LOCAL_FILES_LIMITS.accountIdMaxChars),
  directoryId: nullable(isUuid),
  address: nullable(isAccountAddress),
  displayName: nullable(isDisplayName),
  grants: listOf(oneOf(FILES_GRANTS)),
  grantedScopes: listOf(text(LOCAL_FILES_LIMITS.scopeMaxChars)),
  connectedAt: isInstant,
  state: oneOf(LOCAL_FILES_ACCOUNT_STATES),
};
