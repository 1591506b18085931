import type { RecordingNotice } from '../../../../shared/contracts/local-window-contract.ts';
import type { Log } from '../../../../shared/guarded.ts';
import type { CoverMarker } from '../capture/cover-marker.ts';

/**
 * What the person hears of a covered recording after the next unlock. The marker on the disk says
 * the same for a run that ends before.
 */
export function recordingNotice(marker: CoverMarker | null, log: Log) {
  const tell = (code: string) => log(`local-shell idle lock: ${code}`);
  let pending: RecordingNotice | null = wasLostAtStop() ? 'recordingLostAtStop' : null;

  function wasLostAtStop(): boolean {
    try {
      return marker?.found() === true;
    } catch {
      tell('LOCAL_COVER_MARKER_UNREADABLE');
      return false;
    }
  }

  function clearMarker() {
    marker?.clear().catch(() => tell('LOCAL_COVER_MARKER_NOT_CLEARED'));
  }

  return Object.freeze({
    coverBegan() {
      marker?.set().catch(() => tell('LOCAL_COVER_MARKER_NOT_WRITTEN'));
    },
    coverEnded: clearMarker,
    /** A loss that is still to be told gives way to nothing better. */
    saved(notice: 'recordingSaved' | null) {
      if (pending === 'recordingNotSaved') return;
      pending = notice ?? pending;
      clearMarker();
    },
    note(notice: 'recordingMaybeNotSaved' | 'recordingNotSaved') {
      if (pending !== 'recordingNotSaved') pending = notice;
    },
    take(): RecordingNotice | null {
      const notice = pending;
      pending = null;
      if (notice !== null) clearMarker();
      return notice;
    },
  });
}
