import { reservedDevice } from './device-names.ts';
import { withoutDirectionMarks } from './direction-marks.ts';

/** Why a name cannot stand, in the words that pages and log lines get. */
export type SafeFileName =
  | { readonly ok: true; readonly filename: string }
  | { readonly ok: false; readonly filename: ''; readonly reason: string };

const MAX_LENGTH = 200;
/** What most disks have room for; Hebrew takes two of them for a letter. */
const MAX_BYTES = 255;
const MAX_EXTENSION = 16;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
const CONTROLS = /[\u0000-\u001f\u007f-\u009f]/g;

/** The one rule by which a name from a page or a download becomes the name of a file. */
export function sanitizeIpcFilename(input: unknown): SafeFileName {
  if (typeof input !== 'string' || input === '') return refuse('not a non-empty string');
  const last = input.normalize('NFKC').split(/[/\\]/).at(-1) ?? '';
  if (last.includes(':')) return refuse('colon / drive letter not allowed');
  const name = trimmed(withoutDirectionMarks(last).replace(CONTROLS, ''));
  const { stem, extension } = inParts(name);
  const kept = shortened(stem, extension);
  if (kept === '') return refuse('empty after sanitize');
  const filename = kept + extension;
  const device = reservedDevice(filename);
  return device === null
    ? { ok: true, filename }
    : refuse(`reserved Windows device name (${device})`);
}

/** The name for one more file where others have it already; from 2 on. */
export function numberedFileName(name: string, number: number): string {
  const { stem, extension } = inParts(name);
  const end = ` (${number})${extension}`;
  return shortened(stem, end) + end;
}

function inParts(name: string) {
  const dot = name.lastIndexOf('.');
  const end = dot > 0 && name.length - dot <= MAX_EXTENSION ? dot : name.length;
  return { stem: name.slice(0, end), extension: name.slice(end) };
}

/** Windows drops dots and spaces at the end; at the start, a dot hides the file. */
function trimmed(name: string): string {
  // Read from both ends: a search for blanks at the end takes minutes over a name made of them.
  return /[^.\s](?:.*[^.\s])?/s.exec(name)?.[0] ?? '';
}

/** Cut between characters as a reader sees them, so far that the end has room behind it. */
function shortened(stem: string, end: string): string {
  const length = MAX_LENGTH - end.length;
  const bytes = MAX_BYTES - byteLength(end);
  const fits = (text: string) => text.length <= length && byteLength(text) <= bytes;
  if (fits(stem)) return stem;
  let kept = '';
  // One character more than has room shows where the last one ends.
  for (const { segment } of new Intl.Segmenter().segment(stem.slice(0, length + 2))) {
    if (!fits(kept + segment)) break;
    kept += segment;
  }
  return trimmed(kept);
}

const utf8 = new TextEncoder();
/** Pages have no Buffer. */
const byteLength = (text: string) => utf8.encode(text).length;

function refuse(reason: string): SafeFileName {
  return { ok: false, filename: '', reason };
}
