import { uptime } from 'node:os';
import { isDeepStrictEqual } from 'node:util';
import { isDiskFull } from '../../../src/shared/atomic-file.ts';
import { guardedAsync } from '../../../src/shared/guarded.ts';
import { serialQueue } from '../../../src/shared/queues.ts';
import { type Clock, every } from '../../../src/shared/timers.ts';
import { type FileStore, removeUnfinished } from '../../shared/files/file-store.ts';
import type { OutsideDocument } from '../../shared/outside-documents.ts';
import type { KeptFiles } from '../files/kept-files.ts';
import type { ShellFiles } from '../main-side/shell-files.ts';
import { latestFollowers } from '../web/followers.ts';
import { askedOf, type LaidOpen, openCopies } from './open-copies.ts';
import { workingFolders } from './working-folders.ts';

export type OutsideDocuments = Awaited<ReturnType<typeof outsideDocuments>>;

interface OutsideDocumentsPorts {
  readonly shell: ShellFiles;
  readonly files: FileStore;
  readonly keptFiles: Pick<KeptFiles, 'all' | 'keep' | 'remove'>;
  /** The folder in which the documents lie open. */
  readonly root: string;
  /** What is remembered of them, in the same folder: every folder there counts as a document. */
  readonly records: FileStore;
  readonly isUnlocked: () => boolean;
  readonly clock: Clock;
}

type Opening = Extract<OutsideDocument['state'], 'opening' | 'no-program' | 'disk-full' | 'failed'>;

/** Saves may go untold: those during a lock or a cover, or while this program was away. */
const COMPARE_MS = 30_000;
/** A person may look at a document for a moment only, and its program then never shows again. */
const TAKEN_MS = 2_500;

/**
 * Documents that the person opens in programs of their own, with every open page kept in step.
 * Whatever is saved there comes back by itself.
 */
export async function outsideDocuments({ root, isUnlocked, ...ports }: OutsideDocumentsPorts) {
  const { shell, keptFiles, clock } = ports;
  const folders = workingFolders(root);
  // The workspace opens whatever stands there.
  await guardedAsync(console.error, 'outside: the clearing up', async () => {
    await folders.clearUp();
    await removeUnfinished(root);
  });
  const copies = openCopies({ ...ports, folders, uptime });
  const turns = serialQueue();
  /** How the last opening of a file went, as long as the person should see it. */
  const openings = new Map<string, Opening>();
  let shown: readonly OutsideDocument[] = [];
  let isCovered = false;
  let cancelLook = () => {};
  let cancelWatch = () => {};

  const pages = latestFollowers<OutsideDocument>(tell => tell(shown));

  /** What touches the copies, one thing after the other; the pages then see how they stand. */
  const inTurn = <T>(work: () => T | Promise<T>) =>
    turns.run(async () => {
      const done = await guardedAsync(console.error, 'outside: a step', work);
      await guardedAsync(console.error, 'outside: the list', show);
      return done;
    });

  async function show() {
    const states = new Map<string, OutsideDocument['state']>(openings);
    for (const { fileId, hasFailed, isParted } of await copies.all()) {
      const state = hasFailed ? 'not-kept' : isParted ? 'both-kept' : 'open';
      if (state === 'not-kept' || !states.has(fileId)) states.set(fileId, state);
    }
    const now = Array.from(states, ([id, state]) => ({ id, state }));
    if (isDeepStrictEqual(now, shown)) return;
    shown = now;
    pages.tell(shown);
  }

  const mayTouch = () => isUnlocked() && !isCovered;
  const compare = () =>
    inTurn(async () => {
      if (!mayTouch()) return;
      cancelLook();
      const waitMs = await copies.compare();
      if (waitMs !== null) cancelLook = clock.after(waitMs, compare);
      await watchTaken();
    });

  /** Until each copy has shown the program that has it. */
  async function watchTaken() {
    cancelWatch();
    if (!mayTouch() || !(await copies.seeTaken())) return;
    cancelWatch = clock.after(TAKEN_MS, () => void inTurn(watchTaken));
  }

  async function layOpen(fileId: string): Promise<LaidOpen | Opening> {
    if (!mayTouch()) return 'failed';
    try {
      return await copies.layOpen(fileId);
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      return 'disk-full';
    }
  }

  /** Answers what kept it from being opened. */
  async function opened({ copy, isNew }: LaidOpen): Promise<Opening | null> {
    const answer = await shell.ask('open-working-copy', askedOf(copy));
    if (answer.ok) return null;
    // After any other refusal an editor may have it open all the same.
    if (answer.code !== 'LOCAL_FILES_NO_PROGRAM') return 'failed';
    if (isNew) await inTurn(() => copies.takeBack(copy));
    return 'no-program';
  }

  // This program may have begun anew beside documents that are open.
  void inTurn(() => {});
  every(clock, COMPARE_MS, compare);
  shell.onNotice(notice => {
    if (notice.kind === 'changed') return;
    if (notice.kind === 'workspace-cover') isCovered = notice.state === 'covered';
    if (notice.kind === 'working-copy-released') void inTurn(() => copies.letGo(notice));
    void compare();
  });

  return Object.freeze({
    async open(fileId: string) {
      if (openings.get(fileId) === 'opening') return;
      openings.set(fileId, 'opening');
      const laid = (await inTurn(() => layOpen(fileId))) ?? 'failed';
      const failure = typeof laid === 'string' ? laid : await opened(laid);
      if (failure) openings.set(fileId, failure);
      else openings.delete(fileId);
      await inTurn(watchTaken);
    },
    /** The person says that no other program has it open any more. */
    async release(fileId: string) {
      openings.delete(fileId);
      await compare();
      await inTurn(async () => {
        for (const copy of await copies.all()) if (copy.fileId === fileId) copies.released(copy);
      });
      await compare();
    },
    /** Removes files from the workspace, and whatever of them lies open. */
    async remove(fileIds: readonly string[]) {
      // In turn: the name of a file that is just coming back would come back without it.
      await turns.run(async () => {
        // First: after a kill in between nobody would know of a copy that lies open.
        for (const id of fileIds)
          await guardedAsync(console.error, 'outside: a removal', () => copies.forget(id));
        await keptFiles.remove(fileIds);
      });
      await inTurn(() => {});
    },
    unlock: () => void compare(),
    /** Cuts every page off; what is saved from now on comes back after the next unlock. */
    lock() {
      openings.clear();
      pages.drop();
    },
    follow: pages.follow,
  });
}
