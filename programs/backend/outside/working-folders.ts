import { randomBytes } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { type FileHandle, lstat, open, readdir, rm, rmdir, writeFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import {
  AtomicTargetExistsError,
  flushFolder,
  isDiskFull,
  makeFolderDurably,
  publishWithoutReplacing,
  renameWhenFree,
  unlessMissing,
} from '../../../src/shared/atomic-file.ts';
import { numberedName } from '../../../src/shared/file-name-room.ts';
import { succeeds } from '../../../src/shared/guarded.ts';
import { isHolderLockName, isSaveInProgressName } from '../../../src/shared/open-copies.ts';
import { COMPOUND_FILE_SIGNATURE, isCompoundFileComplete } from './compound-file.ts';

/** Where a file lies below the working root: each document has a folder of its own. */
interface Place {
  readonly folder: string;
  readonly name: string;
}

/** A file at one moment, told apart from every other state of it without reading it. */
export interface FileSight {
  readonly signature: string;
  /** The same for a file that was only moved. */
  readonly content: string;
  readonly size: number;
  /** Wall time; unlike that of the content, no program can set it. */
  readonly changedAt: number;
}

export type WorkingFolders = ReturnType<typeof workingFolders>;

const ALPHABET = 'abcdefghijklmnopqrstuvwxyz234567';
const UNFINISHED = '.kelvora-writing-';
/** The folder in which a document lies for the moment between its last look and its end. */
const ASIDE = '.kelvora-removing';
const FOLDER = /^[a-z2-7]{8}$/;
/** Backups and drafts that editors keep beside a document, and what macOS knows of it. */
const LEFTOVER = /^[.~]|~$|\.(?:bak|asd|wbk|xlk|lock)$/i;
/** A person may name one like a draft. */
const DOCUMENT = /^(?!~\$|\.[~_]).*\.(?:docx?|xlsx?|pptx?|od[tsp]|pdf|rtf)$/i;

/** Documents without a password are ZIP archives, which end with a record and a comment. */
const ZIP_SIGNATURE = Buffer.from('PK\x03\x04', 'latin1');
const ZIP_END_SIGNATURE = Buffer.from('PK\x05\x06', 'latin1');
const MAX_ZIP_END_BYTES = 22 + 0xffff;

/** The files that lie open for other programs, in the clear for as long as those need them. */
export function workingFolders(root: string) {
  const pathOf = ({ folder, name }: Place) => join(root, folder, name);
  const entriesOf = (folder: string) =>
    unlessMissing(readdir(join(root, folder), { withFileTypes: true }), []);

  /** No link is one: what lies behind it was never laid open. */
  async function foldersIn(): Promise<readonly string[]> {
    const entries = await unlessMissing(readdir(root, { withFileTypes: true }), []);
    return entries
      .filter(entry => entry.isDirectory() && FOLDER.test(entry.name))
      .map(({ name }) => name);
  }

  async function documentsIn(folder: string): Promise<readonly Place[]> {
    const entries = await entriesOf(folder);
    return entries
      .filter(entry => entry.isFile() && isDocument(entry.name))
      .map(({ name }) => ({ folder, name }));
  }

  /** Null when no file lies there; a link is none. */
  async function look(place: Place): Promise<FileSight | null> {
    const stats = await unlessMissing(lstat(pathOf(place), { bigint: true }), null);
    if (!stats?.isFile()) return null;
    const { ino, size, mtimeNs, ctimeNs, ctimeMs } = stats;
    const content = [ino, size, mtimeNs].join();
    return {
      content,
      signature: `${content},${ctimeNs}`,
      size: Number(size),
      changedAt: Number(ctimeMs),
    };
  }

  /** What was set aside gets its name again, unless something that was saved later has it. */
  async function putBack(folder: string) {
    const asideIn = join(folder, ASIDE);
    for (const { name } of await entriesOf(asideIn)) {
      const aside = pathOf({ folder: asideIn, name });
      try {
        await publishWithoutReplacing(aside, pathOf({ folder, name }));
      } catch (error) {
        if (!(error instanceof AtomicTargetExistsError)) throw error;
        await rm(aside);
      }
    }
    await unlessMissing(rmdir(join(root, asideIn)), null);
  }

  /** Everything below the folder, from above. */
  async function allIn(folder: string) {
    const options = { withFileTypes: true, recursive: true } as const;
    const entries = await unlessMissing(readdir(join(root, folder), options), []);
    return entries.map(entry => {
      const place: Place = { folder: relative(root, entry.parentPath), name: entry.name };
      return { ...place, isFolder: entry.isDirectory() };
    });
  }

  /** Under its own name, unless another has that. */
  async function moveUp(place: Place, folder: string, isTaken: (name: string) => boolean) {
    for (let number = 1; ; number += 1) {
      const name = numberedName(place.name, number);
      if (isTaken(name)) continue;
      try {
        return await publishWithoutReplacing(pathOf(place), pathOf({ folder, name }));
      } catch (error) {
        if (!(error instanceof AtomicTargetExistsError)) throw error;
      }
    }
  }

  return Object.freeze({
    /** Clears away what a killed program was writing or removing; only before anything else. */
    async clearUp() {
      for (const folder of await foldersIn()) {
        for (const { name } of await entriesOf(folder)) {
          if (name.startsWith(UNFINISHED)) await rm(pathOf({ folder, name }), { force: true });
        }
        await putBack(folder);
      }
    },
    /** Every document in them, by whomever it was put there. */
    documents: async () => (await Promise.all((await foldersIn()).map(documentsIn))).flat(),
    look,
    /** Breaks off when the file has changed since that sight or changes meanwhile. */
    async *read(place: Place, sight: FileSight): AsyncGenerator<Uint8Array> {
      yield* createReadStream(pathOf(place));
      const now = await look(place);
      if (now?.signature !== sight.signature) throw new Error('The file is being changed.');
    },
    /**
     * Returns whether the document is incomplete because a program or the computer stopped while it
     * was being saved. Such a file is cut off, is empty or consists of zeros.
     */
    async isTorn(place: Place) {
      const file = await open(pathOf(place), 'r');
      try {
        const start = await partOf(file, 0, COMPOUND_FILE_SIGNATURE.length);
        if (start.equals(COMPOUND_FILE_SIGNATURE)) return !(await isCompoundFileComplete(file));
        const isZip = start.subarray(0, ZIP_SIGNATURE.length).equals(ZIP_SIGNATURE);
        return isZip ? !(await hasZipEnd(file)) : start.every(byte => byte === 0);
      } finally {
        await file.close();
      }
    },
    /** Whole or not at all: no program ever opens half of it. */
    async write(place: Place, content: AsyncIterable<Uint8Array>) {
      const folder = join(root, place.folder);
      await makeFolderDurably(folder);
      const unfinished = join(folder, unfinishedName());
      try {
        await writeFile(unfinished, content, { flag: 'wx', mode: 0o600, flush: true });
        await renameWhenFree(unfinished, pathOf(place));
        await flushFolder(folder);
      } catch (error) {
        await rm(unfinished, { force: true });
        throw error;
      }
    },
    /** A program has shown, at that time or later, that it has a document of the folder open. */
    async isHeld(folder: string, since: number) {
      const locks = (await entriesOf(folder)).filter(({ name }) => isHolderLockName(name));
      const sights = await Promise.all(locks.map(({ name }) => look({ folder, name })));
      return sights.some(sight => sight !== null && sight.changedAt >= since);
    },
    /** False when the file has changed since that sight: then it stays. */
    async remove(place: Place, sight: FileSight) {
      // Set aside first: what a program saves from now on has the name to itself.
      const aside = { folder: join(place.folder, ASIDE), name: place.name };
      try {
        await makeFolderDurably(join(root, aside.folder));
      } catch (error) {
        if (!isDiskFull(error)) throw error;
        // Nor has a program room to save anything at this moment.
        const isSame = (await look(place))?.signature === sight.signature;
        if (isSame) await rm(pathOf(place));
        return isSame;
      }
      try {
        await renameWhenFree(pathOf(place), pathOf(aside));
        const isSame = (await look(aside))?.content === sight.content;
        if (isSame) await rm(pathOf(aside));
        return isSame;
      } finally {
        await putBack(place.folder);
      }
    },
    /**
     * With what editors left in it. False when one of them did so only now, or anything else lies
     * there: then all of it stays. A document in a folder of its own, as the pictures of a web page have, comes
     * to lie beside the others, where it has a name that `isTaken` leaves.
     */
    async removeFolder(
      folder: string,
      isNew: (changedAt: number) => boolean,
      isTaken: (name: string) => boolean,
    ) {
      const all = await allIn(folder);
      if (all.some(({ name }) => name === ASIDE)) return false;
      const files = all.filter(({ isFolder }) => !isFolder);
      const sights = await Promise.all(files.map(look));
      if (sights.some(sight => sight === null || isNew(sight.changedAt))) return false;
      const documents = files.filter(({ name }) => isDocument(name));
      for (const document of documents) {
        if (document.folder !== folder) await moveUp(document, folder, isTaken);
      }
      if (documents.length > 0) return false;
      for (const { isFolder, ...place } of all.reverse()) {
        await (isFolder ? rmdir(pathOf(place)) : rm(pathOf(place), { force: true }));
      }
      return succeeds(unlessMissing(rmdir(join(root, folder)), null));
    },
  });
}

export function randomName(length: number): string {
  return Array.from(randomBytes(length), byte => ALPHABET[byte % ALPHABET.length]).join('');
}

/** The main side knows by it that a document is still being written. */
const unfinishedName = () => `${UNFINISHED}${randomName(16)}`;

async function partOf(file: FileHandle, start: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, start);
  return buffer.subarray(0, bytesRead);
}

async function hasZipEnd(file: FileHandle): Promise<boolean> {
  const { size } = await file.stat();
  const length = Math.min(size, MAX_ZIP_END_BYTES);
  return (await partOf(file, size - length, length)).includes(ZIP_END_SIGNATURE);
}

function isDocument(name: string): boolean {
  if (DOCUMENT.test(name)) return true;
  return !isHolderLockName(name) && !isSaveInProgressName(name) && !LEFTOVER.test(name);
}
