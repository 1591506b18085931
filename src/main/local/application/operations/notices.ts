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

const KEY_NOT_REPLACED = 'recovery-key-not-replaced';

/** What is said once over the open workspace, until the person has seen it. */
export function noticeFlow({ store, made }: ApplicationCore) {
  let seen: ReadonlySet<string> = new Set();
  /** The program ended while the person wrote down a new one, which opens nothing. */
  const isKeyNotReplaced = () =>
    made.pendingKey === null && made.installation?.status().hasUnconfirmedSuccessor === true;
  return Object.freeze({
    operations: Object.freeze({
      dismissNotices() {
        const { access, freshNotices } = store.current();
        seen = new Set([...seen, ...(access?.notices ?? []), ...freshNotices]);
        if (freshNotices.includes(KEY_NOT_REPLACED)) {
          void made.installation?.keepRecoveryKey().catch(() => {});
        }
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
      const all = isKeyNotReplaced() ? [...notices, KEY_NOT_REPLACED] : notices;
      return Object.freeze(all.filter(notice => !seen.has(notice) && !isConnectionNotice(notice)));
    },
  });
}
