/*
 * Keeps the list of open copies on disk between runs and finds the listed files again. Writing
 * reduces each copy to its id, its folder and the hash of its file name. Reading checks the whole
 * text against the same format and limits, and refuses it entirely if anything is off. As the hash
 * can't be turned back into a name, `findListedCopyName` hashes the names in the folder until it
 * knows which one was meant.
 */
import { join } from 'node:path';
import { removeStaleTemporaryFiles, writeFileAtomic } from '../../../shared/atomic-file.ts';
import { succeeds } from '../../../shared/guarded.ts';
import { WATCH_LIST_MAX_ENTRIES } from '../../../shared/open-copies.ts';
import { sha256Hex } from '../../../shared/sha256.ts';
import {
  type Guarded,
  hexOf,
  isUuid,
  listOf,
  oneOf,
  parseJson,
  readRecord,
  record,
  text,
} from '../../../shared/strict-read.ts';
import { readStateFile } from '../../utils/state-file.ts';
import { isWorkingCopyFileName } from '../cloud-files/working-copy-names.ts';
import { regularFiles, type ScanFolder } from './copy-look.ts';

/** The copies that were open when the program last ran; none is named, so that no name lies open. */
type WatchList = readonly WatchListEntry[];
/**
 * Derived from the guard, so that the type changes with the check.
 */
type WatchListEntry = Guarded<typeof isEntry>;

export const WATCH_LIST_FILE = 'working-copies.json';

const WATCH_LIST_FORMAT = 'kelvora-local-working-copies/1';
/**
 * Applied twice: to the file as it is read, and to the length of the text before it is parsed.
 */
const WATCH_LIST_MAX_BYTES = 64 * 1024;
const FOLDER_SCAN_MAX = 256;

/**
 * The pattern alone would accept an empty string, so `least` fixes the length at 8. It admits no
 * dot or separator, so joining the folder to a root stays one level below it.
 */
const isEntry = record({
  copyId: isUuid,
  folder: text(8, { least: 8, pattern: /^[a-z2-7]*$/ }),
  nameSha256: hexOf(32),
});
const LIST = {
  format: oneOf([WATCH_LIST_FORMAT]),
  copies: listOf(isEntry, WATCH_LIST_MAX_ENTRIES),
};

/** No list is an empty one; null says that there is one which cannot be believed. */
export async function readWatchList(directory: string): Promise<WatchList | null> {
  // Leftovers that can't be removed don't keep the list from being read.
  await succeeds(removeStaleTemporaryFiles(directory, [WATCH_LIST_FILE]));
  const { state, found } = await readStateFile({
    path: join(directory, WATCH_LIST_FILE),
    mostBytes: WATCH_LIST_MAX_BYTES,
    parse: parseWatchList,
  });
  return found ? state : [];
}

export async function writeWatchList(directory: string, copies: WatchList): Promise<void> {
  await writeFileAtomic(join(directory, WATCH_LIST_FILE), watchListText(copies));
}

export function watchListText(copies: WatchList): string {
  // Copies the three members by name, so that nothing else a caller's object carries reaches the
  // file.
  const listed = copies
    .slice(0, WATCH_LIST_MAX_ENTRIES)
    .map(({ copyId, folder, nameSha256 }) => ({ copyId, folder, nameSha256 }));
  return `${JSON.stringify({ format: WATCH_LIST_FORMAT, copies: listed })}\n`;
}

/** All or nothing. */
export function parseWatchList(source: string): WatchList | null {
  if (source.length > WATCH_LIST_MAX_BYTES) return null;
  const copies = readRecord(parseJson(source), LIST)?.copies;
  if (!copies) return null;
  // Two entries with the same folder give a set of size 1 against a length of 2, and the whole
  // list is refused.
  const isDistinct = (member: 'copyId' | 'folder') =>
    new Set(copies.map(copy => copy[member])).size === copies.length;
  if (!isDistinct('copyId') || !isDistinct('folder')) return null;
  return Object.freeze(copies.map(copy => Object.freeze({ ...copy })));
}

/** The name of the one file in the folder that can be the listed copy. */
export async function findListedCopyName(
  folder: string,
  { nameSha256 }: Pick<WatchListEntry, 'nameSha256'>,
  scan: ScanFolder = regularFiles,
): Promise<string | null> {
  // A folder that can't be read counts as one without names, so the answer is null and not an
  // error.
  const { names, overfull } = await scan(folder, FOLDER_SCAN_MAX).catch(() => NOT_FOUND);
  const [found, ...others] = names.filter(
    name => isWorkingCopyFileName(name) && sha256Hex(name) === nameSha256,
  );
  // In an overfull folder even a single match is refused, because a second one could be among the
  // names not read.
  return overfull || others.length > 0 ? null : (found ?? null);
}

const NOT_FOUND = Object.freeze({ names: [], overfull: false });
