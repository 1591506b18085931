import {
  type Guarded,
  isRecord,
  isUuid,
  oneOf,
  record,
  text,
} from '../../../shared/strict-read.ts';
import {
  FILES_PROVIDER_IDS,
  isAccountId,
  LOCAL_FILES_CHANGED_STATES,
  LOCAL_FILES_COVER_STATES,
  LOCAL_FILES_LIMITS,
  LOCAL_FILES_MESSAGE,
} from './files-channel-protocol.ts';

/** What the shell tells the backend program of its own accord. */
export type FilesNotice =
  Guarded<typeof isChange> | Guarded<typeof isWorkingCopyNotice> | Guarded<typeof isCoverNotice>;

/** A connected drive stands otherwise than before. */
const isChange = record({
  kind: oneOf(['changed']),
  provider: oneOf(FILES_PROVIDER_IDS),
  accountId: text(LOCAL_FILES_LIMITS.accountIdMaxChars),
  state: oneOf(LOCAL_FILES_CHANGED_STATES),
});
const isWorkingCopyNotice = record({
  kind: oneOf(['working-copy-saved', 'working-copy-released', 'working-copy-gone']),
  copyId: isUuid,
});
const isCoverNotice = record({
  kind: oneOf(['workspace-cover']),
  state: oneOf(LOCAL_FILES_COVER_STATES),
});

export function localFilesNoticeMessage(notice: FilesNotice) {
  return { type: LOCAL_FILES_MESSAGE.notice, ...notice };
}

export function parseLocalFilesNotice(raw: unknown): FilesNotice | null {
  if (!isRecord(raw) || raw.type !== LOCAL_FILES_MESSAGE.notice) return null;
  const { type: _, ...notice } = raw;
  if (isChange(notice)) {
    return isAccountId(notice.provider, notice.accountId) ? Object.freeze(notice) : null;
  }
  return isWorkingCopyNotice(notice) || isCoverNotice(notice) ? Object.freeze(notice) : null;
}
