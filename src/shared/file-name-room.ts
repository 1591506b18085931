/** What a name may take. */
export interface NameRoom {
  readonly letters: number;
  /** What is longer after the last dot is no extension. */
  readonly extension: number;
}

/** What most disks have room for; Hebrew takes two of them for a letter. */
const MOST_BYTES = 255;
const WHOLE_DISK_NAME: NameRoom = { letters: MOST_BYTES, extension: MOST_BYTES };

/** The name for one more file where others have it already; the first has it as it is. */
export function numberedName(name: string, number: number, room = WHOLE_DISK_NAME): string {
  if (number === 1) return name;
  const { stem, extension } = inParts(name, room);
  const end = ` (${number})${extension}`;
  return (cutBefore(end, stem, room) || '_') + end;
}

/** The first of them that no other has. */
export function freeName(name: string, isTaken: (name: string) => boolean, room?: NameRoom) {
  for (let number = 1; ; number += 1) {
    const free = numberedName(name, number, room);
    if (!isTaken(free)) return free;
  }
}

/** A dot in front hides a file and begins no extension. */
export function inParts(name: string, room = WHOLE_DISK_NAME) {
  const dot = name.lastIndexOf('.');
  const extension = name.slice(dot);
  const isOne = dot > 0 && extension.length <= room.extension && byteLength(extension) < MOST_BYTES;
  return isOne ? { stem: name.slice(0, dot), extension } : { stem: name, extension: '' };
}

/** As many characters, as a reader sees them, as leave room for the end behind them. */
export function cutBefore(end: string, stem: string, room = WHOLE_DISK_NAME): string {
  const letters = room.letters - end.length;
  const bytes = MOST_BYTES - byteLength(end);
  const fits = (text: string) => text.length <= letters && byteLength(text) <= bytes;
  if (fits(stem)) return stem;
  let kept = '';
  // One character more than has room shows where the last one ends.
  for (const { segment } of new Intl.Segmenter().segment(stem.slice(0, letters + 2))) {
    if (!fits(kept + segment)) break;
    kept += segment;
  }
  return kept;
}

const utf8 = new TextEncoder();
/** Pages have no Buffer. */
const byteLength = (text: string) => utf8.encode(text).length;
