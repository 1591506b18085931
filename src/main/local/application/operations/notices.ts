import type { RecordingNotice } from '../../../../shared/contracts/local-window-contract.ts';
import { oneOf } from '../../../../shared/strict-read.ts';
import { isConnectionNotice, type LocalAccessSnapshot } from '../../access/access-snapshot.ts';
import type { ApplicationCore } from '../application-core.ts';

const isRecordingNotice = oneOf<RecordingNotice>([
  'recordingSaved',
  'recordingMaybeNotSaved',
  'recordingNotSaved',
  'recordingLostAtStop',
]);

/** What is said once over the open workspace, until the person has seen it. */
export function noticeFlow({ store }: ApplicationCore) {
  let seen: ReadonlySet<string> = new Set();
  return Object.freeze({
    operations: Object.freeze({
      dismissNotices() {
        seen = new Set([...seen, ...(store.current().access?.notices ?? [])]);
        store.set({ freshNotices: Object.freeze([]), recordingNotice: null });
      },
      showRecordingNotice(key: unknown) {
        if (isRecordingNotice(key)) store.set({ recordingNotice: key });
      },
    }),

    /** The notices that came while the workspace was open. */
    freshOf({ state, notices }: LocalAccessSnapshot): readonly string[] {
      if (state !== 'unlocked') {
        seen = new Set(notices);
        return Object.freeze([]);
      }
      return Object.freeze(
        notices.filter(notice => !seen.has(notice) && !isConnectionNotice(notice)),
      );
    },
  });
}
