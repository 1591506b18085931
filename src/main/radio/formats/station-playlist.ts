import { readStationAddress } from './station-address.ts';

export type StationPlaylist = ReturnType<typeof parseStationPlaylist>;

/**
 * Reads an M3U or a PLS text, whichever it turns out to be: its addresses, in the order to try them, and
 * whether it lists segments of one stream (HLS) in place of whole streams.
 */
export function parseStationPlaylist(text: string, base: URL) {
  const listed: URL[] = [];
  const numbered: { readonly number: number; readonly url: URL }[] = [];
  let hls = false;
  let isPls = false;
  for (const line of linesOf(text)) {
    const [, number, value] = PLS_ENTRY.exec(line) ?? [];
    if (value !== undefined) {
      isPls = true;
      const url = numbered.length < MOST_ENTRIES ? readStationAddress(value, base) : null;
      if (url !== null) numbered.push({ number: Number(number), url });
    } else if (PLS_HEAD.test(line)) {
      isPls = true;
    } else if (line.startsWith('#')) {
      hls ||= HLS_TAG.test(line);
    } else if (listed.length < MOST_ENTRIES) {
      const url = readStationAddress(line, base);
      if (url !== null) listed.push(url);
    }
  }
  const ordered = numbered.toSorted((a, b) => a.number - b.number).map(({ url }) => url);
  return Object.freeze({ entries: Object.freeze(isPls ? ordered : listed), hls });
}

/** A mark at the text's beginning counts as white space here. */
function linesOf(text: string): readonly string[] {
  return text
    .split(/\r\n|\r|\n/)
    .filter(line => line.length <= MAX_LINE_LENGTH)
    .map(line => line.trim())
    .filter(line => line !== '');
}

const MOST_ENTRIES = 32;
const MAX_LINE_LENGTH = 8192;

const PLS_HEAD = /^\[playlist\]$/i;
const PLS_ENTRY = /^file(\d{1,4})\s*=(.*)$/i;
const HLS_TAG = /^#ext-x-/i;
