/*
 * Checks the messages by which a page saves a file, before the disk is touched for them.
 * `readBegin` turns the opening message into a checked name and size, and `readSlice` admits one
 * piece of the content against what has already arrived. Neither keeps state: the caller passes
 * `received` in and advances it itself. A refusal is returned as a value, not thrown.
 */
import {
  SAVE_TO_COMPUTER_CHUNK_BYTES,
  SAVE_TO_COMPUTER_FILE_TYPES,
  SAVE_TO_COMPUTER_MAX_BYTES,
} from '../../../shared/contracts/save-to-computer.ts';
import {
  type Fields,
  hasExactly,
  isPlainRecord,
  text,
  whole,
} from '../../../shared/strict-read.ts';
import { type PlacementRefusal, unsaved } from '../placing/check-target.ts';
import { type SuggestedName, validateSuggestedFileName } from './file-names.ts';

export interface WantedSave extends SuggestedName {
  readonly size: number;
}

const BEGIN_KEYS = ['op', 'filename', 'size', 'options'];
const OPTION_KEYS = ['mimeType'];
const CHUNK_KEYS = ['op', 'token', 'offset', 'bytes'];
const isSize = whole(0);
const isMimeType = text(255);

/** What a page wants to save; the first thing wrong with it decides the answer. */
export function readBegin(request: Fields): WantedSave | PlacementRefusal {
  const { filename, size, options } = request;
  if (!hasExactly(request, [], BEGIN_KEYS)) return unsaved('the request carries an unknown key');
  if (!isSize(size)) return unsaved('the size is not a whole number of bytes');
  if (size > SAVE_TO_COMPUTER_MAX_BYTES) {
    return unsaved('the file is over the size limit', 'too_large');
  }
  // Since no empty file gets past here, a save needs at least one slice before its `received` can
  // equal its size.
  if (size === 0) return unsaved('the file is empty');
  const name = validateSuggestedFileName(filename);
  if (!name.ok) return name;
  const type = mimeTypeOf(options);
  if (type === null) return unsaved('the options are malformed');
  // `mimeTypeOf` has lowered the declared type, so `IMAGE/PNG` matches an expected `image/png`.
  // Without a declared type the extension alone decides.
  if (type !== undefined && type !== SAVE_TO_COMPUTER_FILE_TYPES[name.extension].mimeType) {
    return unsaved('the declared type does not match the extension', 'invalid_name');
  }
  return { ...name, size };
}

/** Undefined: none was given. Null: what was given is no such options. */
function mimeTypeOf(options: unknown): string | undefined | null {
  if (options === undefined) return undefined;
  if (!isPlainRecord(options) || !hasExactly(options, [], OPTION_KEYS)) return null;
  const { mimeType } = options;
  if (mimeType === undefined) return undefined;
  return isMimeType(mimeType) ? mimeType.toLowerCase() : null;
}

/** The next piece of a save: its slices come in order and leave no gap. */
export function readSlice(
  request: Fields,
  { size, received }: { readonly size: number; readonly received: number },
): { readonly ok: true; readonly bytes: ArrayBuffer } | PlacementRefusal {
  const { offset, bytes } = request;
  if (!hasExactly(request, [], CHUNK_KEYS)) return unsaved('a slice carries an unknown key');
  if (!(bytes instanceof ArrayBuffer)) return unsaved('a slice is not an ArrayBuffer');
  // `received` grows only after a write has succeeded, so a repeated slice and a skipped one both
  // fail here.
  if (offset !== received) return unsaved('a slice is out of order');
  // The last slice may be short but may not run past the announced size: with a size of 10 and 8
  // received, at most 2 bytes pass.
  const most = Math.min(SAVE_TO_COMPUTER_CHUNK_BYTES, size - received);
  if (bytes.byteLength === 0 || bytes.byteLength > most) {
    return unsaved('a slice has the wrong size');
  }
  return { ok: true, bytes };
}
