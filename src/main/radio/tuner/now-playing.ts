import type { Clock } from '../../../shared/timers.ts';
import { parseStreamTitle } from '../formats/stream-title.ts';

/** Tells each new title once, however often the station repeats itself. */
export function nowPlaying(clock: Clock, tell: (title: string | null) => void) {
  /** Before the first one, anything is news: also that there is no title. */
  let told: string | null | undefined;
  let readAt = Number.NEGATIVE_INFINITY;
  let newest: Uint8Array | null = null;
  let cancel = () => {};
  let ended = false;

  function read() {
    if (newest === null) return;
    const title = parseStreamTitle(newest);
    newest = null;
    readAt = clock.elapsed();
    if (title === told) return;
    told = title;
    tell(title);
  }

  return {
    /** Takes what the station sent between its music. */
    hear(metadata: Uint8Array) {
      if (ended) return;
      const isWaiting = newest !== null;
      newest = metadata;
      if (isWaiting) return;
      const rest = readAt + RADIO_NOW_PLAYING_MIN_INTERVAL_MS - clock.elapsed();
      if (rest > 0) cancel = clock.after(rest, read);
      else read();
    },
    end() {
      ended = true;
      cancel();
    },
  };
}

const RADIO_NOW_PLAYING_MIN_INTERVAL_MS = 1000;
