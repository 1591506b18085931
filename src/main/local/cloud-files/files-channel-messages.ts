import type { Outcome } from '../../../shared/coded-error.ts';
import {
  distinctListOf,
  isAnything,
  isBoolean,
  isUuid,
  nullable,
  oneOf,
  readRecord,
  text,
  whole,
} from '../../../shared/strict-read.ts';
import {
  type AskOf,
  answerReader,
  askReader,
  type Granted,
  refusalReader,
} from '../connections/channel/channel-reading.ts';
import {
  readAccountsReply,
  readDisconnectAsk,
  readTokenReply,
  TOKEN_ASK,
} from '../connections/channel/connection-messages.ts';
import {
  type FilesAccountFacts,
  type FilesConnectGrant,
  type FilesOp,
  type FilesProvider,
  type FilesRefusalCode,
  filesGrantsOf,
  isAccountId,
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
export type FilesGranted<Op extends FilesOp = FilesOp> = Granted<FilesReplyMembers[Op]>;
/** An answer before it has the id of its ask. */
export type FilesReply<Op extends FilesOp = FilesOp> = Outcome<
  FilesReplyMembers[Op],
  FilesRefusalCode
>;

const WORKING_COPY = { copyId: isUuid, relativePath: isWorkingCopyRelativePath };

/** "text/plain", in lower case. */
const isPickMimeType = text(LOCAL_FILES_LIMITS.mimeTypeMaxChars, {
  pattern: /^[a-z\d][a-z\d!#$&^_.+-]{0,126}\/[a-z\d][a-z\d!#$&^_.+-]{0,126}$/,
});

export const parseLocalFilesAsk = askReader<FilesAskMembers>(LOCAL_FILES_MESSAGE.ask, {
  list: own => readRecord(own, {}),
  connect: own =>
    readRecord(own, {
      provider: oneOf(['microsoft']),
      grant: oneOf(['own', 'shared']),
      connectId: isUuid,
    }),
  pick(own) {
    const mimeTypes = distinctListOf(isPickMimeType, LOCAL_FILES_LIMITS.pickMimeTypesMax);
    const read = readRecord(own, { provider: oneOf(['google']), connectId: isUuid, mimeTypes });
    return read && { ...read, mimeTypes: Object.freeze([...read.mimeTypes]) };
  },
  'cancel-connect': own => readRecord(own, { connectId: isUuid }),
  'access-token'(own) {
    const read = readRecord(own, TOKEN_ASK);
    return read && isAccountId(read.provider, read.accountId) ? read : null;
  },
  disconnect: own => readDisconnectAsk(own, isAccountId),
  'open-working-copy': own => readRecord(own, WORKING_COPY),
  'probe-working-copy': own => readRecord(own, WORKING_COPY),
  'close-working-copy': own => readRecord(own, { copyId: isUuid }),
});

const refusals = refusalReader<FilesRefusalCode>(
  LOCAL_FILES_MESSAGE.answer,
  'LOCAL_FILES_PROVIDER_UNAVAILABLE',
  LOCAL_FILES_LIMITS.retryAfterMaxSeconds,
);
export const localFilesRefusalMessage = refusals.message;

export const readLocalFilesAnswer = answerReader<
  FilesAskMembers,
  FilesReplyMembers,
  FilesRefusalCode
>(
  LOCAL_FILES_MESSAGE.answer,
  {
    list: own => readAccountsReply(own, readAccountFacts),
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
        {
          account: isAnything,
          pickedFileIds: distinctListOf(isGooglePickedFileId, pickedFileIdsMax),
        },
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
      const read = readTokenReply(own, minValidityMs, nowMs);
      const grantedScopes = readGrantedScopes(provider, read?.grantedScopes);
      if (!read || !grantedScopes || filesGrantsOf(provider, grantedScopes).length === 0)
        return null;
      return { ...read, grantedScopes };
    },
    disconnect: own => readRecord(own, {}),
    'open-working-copy': own =>
      readRecord(own, { opened: oneOf([true]) }, { backupExcluded: nullable(isBoolean) }),
    'probe-working-copy': own => readRecord(own, { held: nullable(isBoolean) }),
    'close-working-copy': own => readRecord(own, {}),
  },
  (raw, id, op) => refusals.read(raw, id, oneOf(LOCAL_FILES_REFUSALS_BY_OP[op])),
);

/** The scopes of a step belong to one provider alone, and so does the account. */
function readConnected(value: unknown, scopes: readonly string[]): FilesAccountFacts | null {
  const account = readAccountFacts(value, scopes);
  return account?.state === 'connected' ? account : null;
}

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
