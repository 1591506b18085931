/*
 * Checks file names at two moments: the one a page suggests before saving, and the one the person
 * picks in the dialog. A suggested name runs through an ordered table of faults, and the first
 * match gives the reason. A chosen path faces fewer rules, but its extension must be the wanted
 * one. Both checks split names with the same helper, so they agree on where the extension starts.
 */
import {
  SAVE_TO_COMPUTER_FILE_TYPES,
  type SaveToComputerType,
} from '../../../shared/contracts/save-to-computer.ts';
import { isReservedDeviceName } from '../../../shared/reserved-file-names.ts';
import { isAbsolutePath, pathRules } from '../../utils/path-rules.ts';
import { type PlacementRefusal, unsaved } from '../placing/check-target.ts';

/**
 * Bytes count, not characters: 126 times "é" plus ".pdf" makes 256 bytes and is refused, though it
 * is only 130 characters long.
 */
const SAVE_TO_COMPUTER_MAX_NAME_UTF8_BYTES = 255;

/** In this order; the first that holds says what is wrong with the name. */
const NAME_FAULTS: readonly (readonly [holds: (name: string) => boolean, reason: string])[] = [
  [name => name === '', 'the name is empty'],
  [
    name =>
      name.length > SAVE_TO_COMPUTER_MAX_NAME_UTF8_BYTES ||
      Buffer.byteLength(name) > SAVE_TO_COMPUTER_MAX_NAME_UTF8_BYTES,
    'the name is longer than 255 UTF-8 bytes',
  ],
  [matches(/\p{Surrogate}/u), 'the name has a lone surrogate'],
  [
    matches(
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
      /[\u0000-\u001f\u007f-\u009f\u202a-\u202e\u2066-\u2069\u2028\u2029\ufeff\ufff9-\ufffb\ufffe\uffff]/,
    ),
    'the name has a control or bidi-override character',
  ],
  [matches(/[\\/:<>"|?*]/), 'the name has a path or device character'],
  [name => name.includes('..'), 'the name has two dots in a row'],
  [name => name.startsWith('.'), 'the name starts with a dot'],
  [name => name.trim() !== name, 'the name starts or ends with whitespace'],
  [name => name.endsWith('.'), 'the name ends with a dot'],
  [name => !name.includes('.'), 'the name has no extension'],
  [name => !isSavedType(parts(name).extension), 'the extension is not pdf, docx or vimra'],
  [
    name => /[\s.]$/.test(parts(name).stem),
    'the name before the extension ends with a dot or whitespace',
  ],
  [name => isReservedDeviceName(parts(name).stem), 'the name is a reserved device name'],
];

export interface SuggestedName {
  readonly ok: true;
  readonly filename: string;
  readonly extension: SaveToComputerType;
}

/** What a page suggests is a name and never a path, and one that every system can hold. */
export function validateSuggestedFileName(filename: unknown): SuggestedName | PlacementRefusal {
  if (typeof filename !== 'string') return unsaved('the name is not a string', 'invalid_name');
  // For example, "a .pdf" passes the extension rule and is stopped by the one on the stem, which
  // is "a ".
  const fault = NAME_FAULTS.find(([holds]) => holds(filename));
  if (fault) return unsaved(fault[1], 'invalid_name');
  const { extension } = parts(filename);
  // The table has already refused unknown extensions. This narrows the type, and fails loudly if
  // that rule is ever dropped.
  if (!isSavedType(extension)) throw new Error('A name without a fault has a known extension.');
  // Only the extension is lowercased; the name keeps its own case.
  return { ok: true, filename, extension };
}

/** Null: the file may get the name that the person chose. */
export function validateChosenPath(
  path: string,
  wanted: SaveToComputerType,
  platform: NodeJS.Platform,
): PlacementRefusal | null {
  if (!isAbsolutePath(path, platform)) return unsaved('the dialog answered no usable path');
  const { stem, extension } = parts(pathRules(platform).basename(path));
  // The stem is tested first because ".pdf" would otherwise pass as having the wanted extension.
  const fault =
    stem === ''
      ? 'has no extension'
      : extension !== wanted
        ? 'has another extension'
        : isReservedDeviceName(stem)
          ? 'is a reserved device name'
          : null;
  return fault && unsaved(`the chosen name ${fault}`, 'invalid_chosen_name');
}

/** An empty stem: there is no dot after the first character. */
function parts(name: string): { readonly stem: string; readonly extension: string } {
  // The last dot counts: "a.b.PDF" gives "a.b" and "pdf". With no dot the index becomes 0, so
  // "report" gives an empty stem and "eport", an extension that means nothing.
  const dot = Math.max(0, name.lastIndexOf('.'));
  return { stem: name.slice(0, dot), extension: name.slice(dot + 1).toLowerCase() };
}

function matches(pattern: RegExp) {
  // Patterns given here must not have the g or y flag, since test would then carry its position
  // from one name to the next.
  return (name: string) => pattern.test(name);
}

function isSavedType(extension: string): extension is SaveToComputerType {
  // Own keys only, so that an inherited name such as "constructor" is not taken for a file type.
  return Object.hasOwn(SAVE_TO_COMPUTER_FILE_TYPES, extension);
}
