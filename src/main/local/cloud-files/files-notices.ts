import { CONNECTION_PROVIDERS } from '../../../shared/contracts/connection-providers.ts';
import {
  type Guarded,
  isRecord,
  isUuid,
  oneOf,
  record,
  text,
} from '../../../shared/strict-read.ts';
import { isAccountId } from './files-channel-protocol.ts';

/** What the shell tells the backend program of its own accord. */
export type FilesNotice = Guarded<typeof isChange> | WorkingCopyNotice | WorkspaceCoverNotice;
export type WorkingCopyNotice = Guarded<typeof isWorkingCopyNotice>;
export type WorkspaceCoverNotice = Guarded<typeof isCoverNotice>;

/** A connected drive stands otherwise than before. */
const isChange = record({
  kind: oneOf(['changed']),
  provider: oneOf(CONNECTION_PROVIDERS),
  accountId: text(255),
  state: oneOf(['needs-reconnect', 'removed']),
});
const isWorkingCopyNotice = record({
  kind: oneOf(['working-copy-saved', 'working-copy-released', 'working-copy-gone']),
  copyId: isUuid,
});
/** Of the workspace's windows: open documents are left alone while they are covered. */
const isCoverNotice = record({
  kind: oneOf(['workspace-cover']),
  state: oneOf(['covered', 'uncovered']),
});

const NOTICE = 'kelvora-local/files-notice';

export function localFilesNoticeMessage(notice: FilesNotice) {
  return { type: NOTICE, ...notice };
}

export function parseLocalFilesNotice(raw: unknown): FilesNotice | null {
  if (!isRecord(raw) || raw.type !== NOTICE) return null;
  const { type: _, ...notice } = raw;
  if (isChange(notice)) {
    return isAccountId(notice.provider, notice.accountId) ? Object.freeze(notice) : null;
  }
  return isWorkingCopyNotice(notice) || isCoverNotice(notice) ? Object.freeze(notice) : null;
}
