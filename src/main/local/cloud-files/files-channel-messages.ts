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
import { type AskOf, channelProtocol } from '../connections/channel/channel-protocol.ts';
import {
  type CommonAsks,
  type CommonReplies,
  commonAsks,
  commonReplies,
  type Nothing,
  readNothing,
  readTokenReply,
  TOKEN_ASK,
  type TokenAsk,
  WAITS,
} from '../connections/channel/common-messages.ts';
import type { ConnectionCode, RefusalWord } from '../connections/connection-codes.ts';
import {
  type FilesAccountFacts,
  type FilesConnectGrant,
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

type WorkingCopy = Readonly<{ copyId: string; relativePath: string }>;

/** The members of each ask, beside `type`, `id` and `op`. */
export interface FilesAsks extends CommonAsks {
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
  readonly 'access-token': TokenAsk;
  readonly 'open-working-copy': WorkingCopy;
  readonly 'probe-working-copy': WorkingCopy;
  readonly 'close-working-copy': Readonly<{ copyId: string }>;
}
export type FilesAsk<Op extends keyof FilesAsks = keyof FilesAsks> = AskOf<FilesAsks, Op>;

export interface FilesReplies extends CommonReplies<FilesAccountFacts> {
  readonly connect: Readonly<{ account: FilesAccountFacts }>;
  readonly pick: Readonly<{
    account: FilesAccountFacts;
    pickedFileIds: readonly string[];
    /** How many more were picked than an answer may name. */
    pickedFileIdsOverLimit?: number;
  }>;
  readonly 'open-working-copy': Readonly<{
    opened: true;
    /** Whether the computer's own backups leave the copy out; null where it has none. */
    backupExcluded?: boolean | null;
  }>;
  /** Null where the computer cannot tell whether a program has the copy open. */
  readonly 'probe-working-copy': Readonly<{ held: boolean | null }>;
  readonly 'close-working-copy': Nothing;
}
/** An answer before it has the id of its ask. */
export type FilesReply<Op extends keyof FilesAsks> = Outcome<FilesReplies[Op], ConnectionCode>;

const WORKING_COPY = { copyId: isUuid, relativePath: isWorkingCopyRelativePath };

/** "text/plain", in lower case. */
const isPickMimeType = text(255, {
  pattern: /^[a-z\d][a-z\d!#$&^_.+-]{0,126}\/[a-z\d][a-z\d!#$&^_.+-]{0,126}$/,
});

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
  asks: {
    ...commonAsks(isAccountId),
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
    'access-token'(own) {
      const read = readRecord(own, TOKEN_ASK);
      return read && isAccountId(read.provider, read.accountId) ? read : null;
    },
    'open-working-copy': own => readRecord(own, WORKING_COPY),
    'probe-working-copy': own => readRecord(own, WORKING_COPY),
    'close-working-copy': own => readRecord(own, { copyId: isUuid }),
  },
  replies: {
    ...commonReplies(readAccountFacts),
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
    'access-token'(own, { provider, minValidityMs }, nowMs) {
      const read = readTokenReply(own, minValidityMs, nowMs);
      const grantedScopes = readGrantedScopes(provider, read?.grantedScopes);
      if (!read || !grantedScopes || filesGrantsOf(provider, grantedScopes).length === 0)
        return null;
      return { ...read, grantedScopes };
    },
    'open-working-copy': own =>
      readRecord(own, { opened: oneOf([true]) }, { backupExcluded: nullable(isBoolean) }),
    'probe-working-copy': own => readRecord(own, { held: nullable(isBoolean) }),
    'close-working-copy': readNothing,
  },
});

/** The scopes of a step belong to one provider alone, and so does the account. */
function readConnected(value: unknown, scopes: readonly string[]): FilesAccountFacts | null {
  const account = readAccountFacts(value, scopes);
  return account?.state === 'connected' ? account : null;
}
