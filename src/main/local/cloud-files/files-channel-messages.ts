import type { Outcome } from '../../../shared/coded-error.ts';
import {
  distinctListOf,
  type Fields,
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
  channelProtocol,
  type ReadBy,
} from '../connections/channel/channel-protocol.ts';
import {
  commonAsks,
  commonReplies,
  readNothing,
  readTokenReply,
  TOKEN_ASK,
  WAITS,
} from '../connections/channel/common-messages.ts';
import type { ConnectionCode, RefusalWord } from '../connections/connection-codes.ts';
import {
  type FilesAccountFacts,
  filesGrantsOf,
  isAccountId,
  isGooglePickedFileId,
  isSameList,
  LOCAL_FILES_LIMITS,
  LOCAL_FILES_SCOPES,
  readAccountFacts,
  readGrantedScopes,
} from './files-channel-protocol.ts';
import { isWorkingCopyRelativePath } from './working-copy-names.ts';

const WORKING_COPY = { copyId: isUuid, relativePath: isWorkingCopyRelativePath };

/** "text/plain", in lower case. */
const isPickMimeType = text(255, {
  pattern: /^[a-z\d][a-z\d!#$&^_.+-]{0,126}\/[a-z\d][a-z\d!#$&^_.+-]{0,126}$/,
});

/** The members of each ask, beside `type`, `id` and `op`. */
const ASKS = {
  ...commonAsks(isAccountId),
  connect: (own: Fields) =>
    readRecord(own, {
      provider: oneOf(['microsoft']),
      grant: oneOf(['own', 'shared']),
      /** The backend program's own name for this browser step, by which it may cancel it. */
      connectId: isUuid,
    }),
  pick(own: Fields) {
    const read = readRecord(own, {
      provider: oneOf(['google']),
      /** Files of these types alone are shown; none means of every type. */
      mimeTypes: distinctListOf(isPickMimeType, LOCAL_FILES_LIMITS.pickMimeTypesMax),
      connectId: isUuid,
    });
    return read && { ...read, mimeTypes: Object.freeze([...read.mimeTypes]) };
  },
  'access-token'(own: Fields) {
    const read = readRecord(own, TOKEN_ASK);
    return read && isAccountId(read.provider, read.accountId) ? read : null;
  },
  'open-working-copy': (own: Fields) => readRecord(own, WORKING_COPY),
  'probe-working-copy': (own: Fields) => readRecord(own, WORKING_COPY),
  'close-working-copy': (own: Fields) => readRecord(own, { copyId: isUuid }),
};
export type FilesAsks = ReadBy<typeof ASKS>;
export type FilesAsk<Op extends keyof FilesAsks = keyof FilesAsks> = AskOf<FilesAsks, Op>;

const REPLIES = {
  ...commonReplies(readAccountFacts),
  connect(own: Fields, { grant }: FilesAsk<'connect'>) {
    const read = readRecord(own, { account: isAnything });
    const account = readConnected(read?.account, LOCAL_FILES_SCOPES.microsoft.steps[grant]);
    const grants = grant === 'own' ? ['own'] : ['own', 'shared'];
    return account && isSameList(account.grants, grants) ? { account } : null;
  },
  pick(own: Fields) {
    const { pickedFileIdsMax, pickedFileIdsOverLimitMax } = LOCAL_FILES_LIMITS;
    const read = readRecord(
      own,
      {
        account: isAnything,
        pickedFileIds: distinctListOf(isGooglePickedFileId, pickedFileIdsMax),
      },
      /** How many more were picked than an answer may name. */
      { pickedFileIdsOverLimit: whole(1, pickedFileIdsOverLimitMax) },
    );
    const account = readConnected(read?.account, LOCAL_FILES_SCOPES.google.steps.picked);
    if (!read || !account) return null;
    // Others are left out only where there is no room for them.
    const isFull = read.pickedFileIds.length === pickedFileIdsMax;
    if (read.pickedFileIdsOverLimit !== undefined && !isFull) return null;
    return { ...read, account, pickedFileIds: Object.freeze([...read.pickedFileIds]) };
  },
  'access-token'(own: Fields, ask: FilesAsk<'access-token'>, nowMs: number) {
    const { provider, minValidityMs } = ask;
    const read = readTokenReply(own, minValidityMs, nowMs);
    const grantedScopes = readGrantedScopes(provider, read?.grantedScopes);
    if (!read || !grantedScopes || filesGrantsOf(provider, grantedScopes).length === 0) return null;
    return { ...read, grantedScopes };
  },
  'open-working-copy': (own: Fields) =>
    readRecord(
      own,
      { opened: oneOf([true]) },
      /** Whether the computer's own backups leave the copy out; null where it has none. */
      { backupExcluded: nullable(isBoolean) },
    ),
  /** Null where the computer cannot tell whether a program has the copy open. */
  'probe-working-copy': (own: Fields) => readRecord(own, { held: nullable(isBoolean) }),
  'close-working-copy': readNothing,
};
type FilesReplies = ReadBy<typeof REPLIES>;
/** An answer before it has the id of its ask. */
export type FilesReply<Op extends keyof FilesAsks> = Outcome<FilesReplies[Op], ConnectionCode>;

const ALWAYS = ['REQUEST_INVALID', 'FAILED'] as const;
const OF_A_GRANT = [
  'NOT_READY',
  'SCOPES_MISSING',
  'ADMIN_APPROVAL_REQUIRED',
  'BLOCKED_BY_ORGANISATION',
  'PROVIDER_UNAVAILABLE',
] as const;
const OF_A_BROWSER_STEP = [
  ...OF_A_GRANT,
  'OTHER_ACCOUNT',
  'CONNECT_CANCELLED',
  'CONNECT_TIMEOUT',
] as const;

/** An answer with any other code is none. */
const REFUSALS: Readonly<Record<keyof FilesAsks, readonly RefusalWord[]>> = {
  list: [...ALWAYS, 'NOT_READY'],
  connect: [...ALWAYS, ...OF_A_BROWSER_STEP, 'NOT_CONNECTED', 'ACCOUNT_EXISTS'],
  pick: [...ALWAYS, ...OF_A_BROWSER_STEP],
  'cancel-connect': ALWAYS,
  'access-token': [...ALWAYS, ...OF_A_GRANT, 'NOT_CONNECTED', 'RECONNECT_REQUIRED'],
  disconnect: [...ALWAYS, 'NOT_READY', 'OTHER_ACCOUNT', 'PROVIDER_UNAVAILABLE'],
  'open-working-copy': [...ALWAYS, 'NOT_READY', 'NO_PROGRAM', 'PATH_REFUSED'],
  'probe-working-copy': [...ALWAYS, 'NOT_READY', 'PATH_REFUSED'],
  'close-working-copy': ALWAYS,
};

/** What the backend program and the shell say to each other about drives and open documents. */
export const FILES_PROTOCOL = channelProtocol<FilesAsks, FilesReplies>({
  word: 'files',
  waits: {
    ...WAITS.common,
    connect: WAITS.inBrowser,
    pick: WAITS.inBrowser,
    'open-working-copy': { answeredMs: 290_000, givenUpMs: 300_000 },
    'probe-working-copy': WAITS.brief,
    'close-working-copy': WAITS.brief,
  },
  refusals: op => REFUSALS[op],
  asks: ASKS,
  replies: REPLIES,
});

/** The scopes of a step belong to one provider alone, and so does the account. */
function readConnected(value: unknown, scopes: readonly string[]): FilesAccountFacts | null {
  const account = readAccountFacts(value, scopes);
  return account?.state === 'connected' ? account : null;
}
