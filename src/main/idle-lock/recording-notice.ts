import type { RecordingNotice } from '../../shared/contracts/local-window-contract.ts';
import type { Log } from '../../shared/guarded.ts';
import type { CoverMarker } from './cover-marker.ts';

/**
 * What the person hears of a recording after the next unlock. The marker on the disk says the same
 * for a run that ends before.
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

  function setMarker() {
    marker?.set().catch(() => tell('LOCAL_COVER_MARKER_NOT_WRITTEN'));
  }

  /** It stays for a loss that is still to be told. */
  function clearMarker() {
    if (pending === 'recordingNotSaved') return;
    marker?.clear().catch(() => tell('LOCAL_COVER_MARKER_NOT_CLEARED'));
  }

  return Object.freeze({
    coverBegan: setMarker,
    coverEnded: clearMarker,
    /** Nothing better takes the place of a loss. */
    saved(notice: 'recordingSaved' | null) {
      if (pending !== 'recordingNotSaved') pending = notice ?? pending;
      clearMarker();
    },
    note(notice: 'recordingMaybeNotSaved' | 'recordingNotSaved') {
      if (pending !== 'recordingNotSaved') pending = notice;
      setMarker();
    },
    /** It was no lock that ended the recording. */
    forgetSaved() {
      if (pending === 'recordingSaved') pending = null;
    },
    take(): RecordingNotice | null {
      const notice = pending;
      pending = null;
      if (notice !== null) clearMarker();
      return notice;
    },
  });
}
