import { lastWritten } from '../desk/written.ts';

interface OpenFile {
  readonly id: string;
  /** In seconds; absent for one that the person has just opened, which plays by itself. */
  readonly from?: number;
}

/** Whoever comes back sees the last moments again. */
const STEP_SECONDS = 5;

/**
 * The file that is open in Files. After a lock, or when the page reloads in another language, it is
 * opened again, and a video continues where it was. After a hang or a crash the list is shown.
 */
export const openFile = Object.freeze({
  before(): OpenFile | null {
    const last = lastWritten.in('files');
    return last && !last.isClosed ? { id: last.text, from: last.at } : null;
  },
  become(id: string | null) {
    if (id === null) lastWritten.close('files');
    else lastWritten.keep('files', { text: id, at: 0 });
  },
  playedTo(id: string, seconds: number) {
    const last = openFile.before();
    // A film still tells of itself when it has been closed.
    if (last?.id !== id || Math.abs(seconds - (last.from ?? 0)) < STEP_SECONDS) return;
    lastWritten.keep('files', { text: id, at: Math.floor(seconds) });
  },
  keepForNextPage: lastWritten.keepFileOpen,
});
