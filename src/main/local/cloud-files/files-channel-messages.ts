import type { Outcome } from '../../../shared/coded-error.ts';
import {
  type Fields,
  type Guard,
  isAnything,
  isBoolean,
  isRecord,
  isUuid,
  listOf,
  nullable,
  oneOf,
  readRecord,
  text,
  whole,
} from '../../../shared/strict-read.ts';
import {
  type AskOf,
  askReader,
  type ChannelRefusal,
  LATEST_TIME_MS,
  refusalReader,
} from '../connections/channel/channel-reading.ts';
import {
  FILES_PROVIDER_IDS,
  type FilesAccountFacts,
  type FilesConnectGrant,
  type FilesOp,
  type FilesProvider,
  type FilesRefusalCode,
  filesGrantsOf,
  isAccountId,
  isFilesAccessToken,
  isGooglePickedFileId,
  isSameList,
  LOCAL_FILES_LIMITS,
  LOCAL_FILES_MESSAGE,
  LOCAL_FILES_REFUSALS_BY_OP,
  LOCAL_FILES_SCOPES,
  LOCAL_FILES_SHELL_LIMIT_MS,
  readAccountFacts,
  readGrantedScopes,
} from './files-channel-protocol.ts';
import { isWorkingCopyRelativePath } from './working-copy-names.ts';

type Nothing = Readonly<Record<never, never>>;
type WorkingCopy = Readonly<{ copyId: string; relativePath: string }>;

/** The members of each ask, beside `type`, `id` and `op`. */
export interface FilesAskMembers {
  readonly list: Nothing;
  readonly connect: Readonly<{
    provider: 'microsoft';
    grant: FilesConnectGrant;
    /** The backend program's own name for this browser step, by which it may cancel it. */
    connectId: string;
  }>;
  readonly pick: Readonly<{
    provider: 'google';
    connectId: string;
    /** Files of these types alone are shown; none means of every type. */
    mimeTypes: readonly string[];
  }>;
  readonly 'cancel-connect': Readonly<{ connectId: string }>;
  readonly 'access-token': Readonly<{
    provider: FilesProvider;
    accountId: string;
    minValidityMs: number;
  }>;
  readonly disconnect: Readonly<{
    provider: FilesProvider;
    accountId: string;
    revokeAtProvider: boolean;
  }>;
  readonly 'open-working-copy': WorkingCopy;
  readonly 'probe-working-copy': WorkingCopy;
  readonly 'close-working-copy': Readonly<{ copyId: string }>;
}
export type FilesAsk<Op extends FilesOp = FilesOp> = AskOf<Pick<FilesAskMembers, Op>>;

/** The members of each granted answer, beside `type`, `id` and `ok`. */
export interface FilesReplyMembers {
  readonly list: Readonly<{ accounts: readonly FilesAccountFacts[] }>;
  readonly connect: Readonly<{ account: FilesAccountFacts }>;
  readonly pick: Readonly<{
    account: FilesAccountFacts;
    pickedFileIds: readonly string[];
    /** How many more were picked than an answer may name. */
    pickedFileIdsOverLimit?: number;
  }>;
  readonly 'cancel-connect': Nothing;
  readonly 'access-token': Readonly<{
    accessToken: string;
    expiresAt: number;
    grantedScopes: readonly string[];
  }>;
  readonly disconnect: Nothing;
  readonly 'open-working-copy': Readonly<{
    opened: true;
    /** Whether the computer's own backups leave the copy out; null where it has none. */
    backupExcluded?: boolean | null;
  }>;
  /** Null where the computer cannot tell whether a program has the copy open. */
  readonly 'probe-working-copy': Readonly<{ held: boolean | null }>;
  readonly 'close-working-copy': Nothing;
}
export type FilesGranted<Op extends FilesOp = FilesOp> = Readonly<{ id: number; ok: true }> &
  FilesReplyMembers[Op];
/** An answer before it has the id of its ask. */
export type FilesReply<Op extends FilesOp = FilesOp> = Outcome<
  FilesReplyMembers[Op],
  FilesRefusalCode
>;
export type FilesAnswer<Op extends FilesOp = FilesOp> =
  FilesGranted<Op> | ChannelRefusal<FilesRefusalCode>;

const isProvider = oneOf(FILES_PROVIDER_IDS);
const ACCOUNT = { provider: isProvider, accountId: text(LOCAL_FILES_LIMITS.accountIdMaxChars) };
const WORKING_COPY = { copyId: isUuid, relativePath: isWorkingCopyRelativePath };

/** "text/plain", in lower case. */
const isPickMimeType = text(LOCAL_FILES_LIMITS.mimeTypeMaxChars, {
  pattern: /^[a-z\d][a-z\d!#$&^_.+-]{0,126}\/[a-z\d][a-z\d!#$&^_.+-]{0,126}$/,
});

function distinct<T>(guard: Guard<T>, most: number): Guard<readonly T[]> {
  const isList = listOf(guard, most);
  return (value): value is readonly T[] => isList(value) && new Set(value).size === value.length;
}

export const parseLocalFilesAsk = askReader<FilesAskMembers>(LOCAL_FILES_MESSAGE.ask, {
  list: own => readRecord(own, {}),
  connect: own =>
    readRecord(own, {
      provider: oneOf(['microsoft']),
      grant: oneOf(['own', 'shared']),
      connectId: isUuid,
    }),
  pick(own) {
    const mimeTypes = distinct(isPickMimeType, LOCAL_FILES_LIMITS.pickMimeTypesMax);
    const read = readRecord(own, { provider: oneOf(['google']), connectId: isUuid, mimeTypes });
    return read && { ...read, mimeTypes: Object.freeze([...read.mimeTypes]) };
  },
  'cancel-connect': own => readRecord(own, { connectId: isUuid }),
  'access-token'(own) {
    const { minValidityMinMs, minValidityMaxMs } = LOCAL_FILES_LIMITS;
    const minValidityMs = whole(minValidityMinMs, minValidityMaxMs);
    const read = readRecord(own, { ...ACCOUNT, minValidityMs });
    return read && isAccountId(read.provider, read.accountId) ? read : null;
  },
  disconnect(own) {
    const read = readRecord(own, { ...ACCOUNT, revokeAtProvider: isBoolean });
    if (!read || !isAccountId(read.provider, read.accountId)) return null;
    // Microsoft has no address at which a grant could be revoked.
    return read.provider === 'microsoft' && read.revokeAtProvider ? null : read;
  },
  'open-working-copy': own => readRecord(own, WORKING_COPY),
  'probe-working-copy': own => readRecord(own, WORKING_COPY),
  'close-working-copy': own => readRecord(own, { copyId: isUuid }),
});

/**
 * Reads the answer to an ask; null where anything in it breaks its form. The shell applies it to
 * its own answers too, so that none leaves that the backend program would not read.
 */
export function readLocalFilesAnswer<Op extends FilesOp>(
  ask: FilesAsk<Op>,
  raw: unknown,
  nowMs: number,
): FilesAnswer<Op> | null {
  if (!isRecord(raw) || raw.type !== LOCAL_FILES_MESSAGE.answer || raw.id !== ask.id) return null;
  if (raw.ok === false) {
    return refusals.read(raw, ask.id, oneOf(LOCAL_FILES_REFUSALS_BY_OP[ask.op]));
  }
  if (raw.ok !== true) return null;
  const { type: _, id: __, ok: ___, ...own } = raw;
  const members = REPLIES[ask.op](own, ask, nowMs);
  if (members === null) return null;
  return Object.freeze<FilesGranted<Op>>({ id: ask.id, ok: true, ...members });
}

const REPLIES: {
  readonly [Op in FilesOp]: (
    own: Fields,
    ask: FilesAsk<Op>,
    nowMs: number,
  ) => FilesReplyMembers[Op] | null;
} = Object.freeze({
  list(own) {
    const isShortList = listOf(isAnything, FILES_PROVIDER_IDS.length);
    const read = readRecord(own, { accounts: isShortList });
    const accounts = read?.accounts.map(facts => readAccountFacts(facts));
    if (!accounts?.every(facts => facts !== null)) return null;
    const providers = new Set(accounts.map(({ provider }) => provider));
    return providers.size === accounts.length ? { accounts: Object.freeze(accounts) } : null;
  },
  connect(own, { grant }) {
    const read = readRecord(own, { account: isAnything });
    const account = readConnected(read?.account, LOCAL_FILES_SCOPES.microsoft.steps[grant]);
    const grants = grant === 'own' ? ['own'] : ['own', 'shared'];
    return account && isSameList(account.grants, grants) ? { account } : null;
  },
  pick(own) {
    const { pickedFileIdsMax, pickedFileIdsOverLimitMax } = LOCAL_FILES_LIMITS;
    const read = readRecord(
      own,
      { account: isAnything, pickedFileIds: distinct(isGooglePickedFileId, pickedFileIdsMax) },
      { pickedFileIdsOverLimit: whole(1, pickedFileIdsOverLimitMax) },
    );
    const account = readConnected(read?.account, LOCAL_FILES_SCOPES.google.steps.picked);
    if (!read || !account) return null;
    // Others are left out only where there is no room for them.
    const isFull = read.pickedFileIds.length === pickedFileIdsMax;
    if (read.pickedFileIdsOverLimit !== undefined && !isFull) return null;
    return { ...read, account, pickedFileIds: Object.freeze([...read.pickedFileIds]) };
  },
  'cancel-connect': own => readRecord(own, {}),
  'access-token'(own, { provider, minValidityMs }, nowMs) {
    const read = readRecord(own, {
      accessToken: isFilesAccessToken,
      expiresAt: whole(0, LATEST_TIME_MS),
      grantedScopes: isAnything,
    });
    const grantedScopes = readGrantedScopes(provider, read?.grantedScopes);
    if (!read || !grantedScopes || filesGrantsOf(provider, grantedScopes).length === 0) return null;
    const validMs = read.expiresAt - nowMs;
    return validMs >= minValidityMs && validMs <= LOCAL_FILES_LIMITS.accessTokenLifetimeMaxMs
      ? { ...read, grantedScopes }
      : null;
  },
  disconnect: own => readRecord(own, {}),
  'open-working-copy': own =>
    readRecord(own, { opened: oneOf([true]) }, { backupExcluded: nullable(isBoolean) }),
  'probe-working-copy': own => readRecord(own, { held: nullable(isBoolean) }),
  'close-working-copy': own => readRecord(own, {}),
});

/** The scopes of a step belong to one provider alone, and so does the account. */
function readConnected(value: unknown, scopes: readonly string[]): FilesAccountFacts | null {
  const account = readAccountFacts(value, scopes);
  return account?.state === 'connected' ? account : null;
}

const refusals = refusalReader<FilesRefusalCode>(
  LOCAL_FILES_MESSAGE.answer,
  'LOCAL_FILES_PROVIDER_UNAVAILABLE',
  LOCAL_FILES_LIMITS.retryAfterMaxSeconds,
);
export const localFilesRefusalMessage = refusals.message;

function localFilesAnswerMessage<Answer extends FilesGranted>(answer: Answer) {
  return { type: LOCAL_FILES_MESSAGE.answer, ...answer };
}

/** What the shell's end of the channel needs of all this. */
export const FILES_PROTOCOL = Object.freeze({
  askType: LOCAL_FILES_MESSAGE.ask,
  parseAsk: parseLocalFilesAsk,
  readAnswer: readLocalFilesAnswer,
  answerMessage: localFilesAnswerMessage,
  refusalMessage: localFilesRefusalMessage,
  asksInFlightMax: LOCAL_FILES_LIMITS.asksInFlightMax,
  limitsMs: LOCAL_FILES_SHELL_LIMIT_MS,
  invalid: 'LOCAL_FILES_REQUEST_INVALID',
  failed: 'LOCAL_FILES_FAILED',
} as const);
