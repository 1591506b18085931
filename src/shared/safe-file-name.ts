import { withoutDirectionMarks } from './direction-marks.ts';
import { cutBefore, inParts, type NameRoom } from './file-name-room.ts';
import { isReservedDeviceName, reservedDevice } from './reserved-file-names.ts';

/** Why a name cannot stand, in the words that pages and log lines get. */
type SafeFileName =
  | { readonly ok: true; readonly filename: string }
  | { readonly ok: false; readonly filename: ''; readonly reason: string };

export const SAFE_NAME_ROOM: NameRoom = { letters: 200, extension: 16 };
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
const CONTROLS = /[\u0000-\u001f\u007f-\u009f]/g;

/** The one rule by which a name from a page or a download becomes the name of a file. */
export function sanitizeIpcFilename(input: unknown): SafeFileName {
  if (typeof input !== 'string' || input === '') return refuse('not a non-empty string');
  const last = input.normalize('NFKC').split(/[/\\]/).at(-1) ?? '';
  if (last.includes(':')) return refuse('colon / drive letter not allowed');
  const name = trimmed(withoutDirectionMarks(last).replace(CONTROLS, ''));
  const { stem, extension } = inParts(name, SAFE_NAME_ROOM);
  const cut = cutBefore(extension, stem, SAFE_NAME_ROOM);
  const kept = cut === stem ? stem : trimmed(cut);
  if (kept === '') return refuse('empty after sanitize');
  const filename = kept + extension;
  const device = reservedDevice(filename);
  return device === null
    ? { ok: true, filename }
    : refuse(`reserved Windows device name (${device})`);
}

/**
 * What a copy on the computer is called. Not every computer takes this sign, and a line in its place
 * makes another word of an abbreviation; Hebrew has one of its own for it.
 */
export function nameOutside(name: string): string {
  return /\p{Script=Hebrew}/u.test(name) ? name.replaceAll('"', '״') : name;
}

/**
 * The nearest name under which every system keeps a document, and the program saves it: in the workspace it
 * may have any.
 */
export function documentName(name: string): string {
  const { stem, extension } = inParts(nameOutside(withoutDirectionMarks(name)));
  const plain = trimmed(stem)
    .replace(/\.{2,}/g, '…')
    .replace(/[\p{Cc}<>:"/\\|?*]/gu, '-');
  const free = isReservedDeviceName(plain) ? `_${plain}` : plain;
  return trimmed(cutBefore(extension, free)) + extension;
}

/** Windows drops dots and spaces at the end; at the start, a dot hides the file. */
function trimmed(name: string): string {
  // Read from both ends: a search for blanks at the end takes minutes over a name made of them.
  return /[^.\s](?:.*[^.\s])?/s.exec(name)?.[0] ?? '';
}

function refuse(reason: string): SafeFileName {
  return { ok: false, filename: '', reason };
}
