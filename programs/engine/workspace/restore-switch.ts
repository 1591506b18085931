import { randomBytes } from 'node:crypto';
import { lstat, mkdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  flushFolder,
  readOptional,
  renameWhenFree,
  writeFileAtomic,
} from '../../../src/shared/atomic-file.ts';
import type { WorkspaceRoots } from '../../../src/shared/contracts/engine-module.ts';
import type { EngineStep } from '../../../src/shared/contracts/engine-work.ts';
import { succeeds } from '../../../src/shared/guarded.ts';
import { discard } from './discarded.ts';
import {
  databaseFolder,
  RESTORE_MARK,
  switchedPath,
  switchRecordPath,
} from './workspace-folders.ts';

type SwitchOutcome = Readonly<{
  state: 'none' | 'completed' | 'abandoned';
  /** What the restore replaced could not be removed; the next switch or start tries again. */
  previousStoreKept: boolean;
}>;

/** One folder of the workspace and the names it has on its way in and out. */
type Place = ReturnType<typeof placeOf>;

/**
 * A restore takes two phases. First all is written beside the workspace, which a kill leaves as it
 * was. Then a record decides for the restore, and from there every run of `completeSwitch` carries
 * on where the last one ended: each of its steps may be repeated.
 */
export function restoredFolders(roots: WorkspaceRoots) {
  const [files, database] = placesOf(roots);
  return { database: database.restored, files: files.restored };
}

/** Decides for the restore; everything restored must be on the disk. */
export async function commitRestore(roots: WorkspaceRoots): Promise<void> {
  const id = randomBytes(16).toString('hex');
  for (const { live, restored } of placesOf(roots)) {
    await writeFileAtomic(join(restored, RESTORE_MARK), id);
    // Something to set aside: that there is a previous folder then tells how far the switch came.
    await mkdir(live, { recursive: true, mode: 0o700 });
    await flushFolder(dirname(live));
  }
  await writeFileAtomic(switchRecordPath(roots.root), id);
}

/** Whether there is nothing for `completeSwitch` to do or to clear away. */
export async function isSwitched(roots: WorkspaceRoots): Promise<boolean> {
  const places = placesOf(roots).flatMap(({ restored, previous }) => [restored, previous]);
  const left = [switchRecordPath(roots.root), switchedPath(roots.root), ...places].map(exists);
  return !(await Promise.all(left)).includes(true);
}

/** Whether something restored lies beside the workspace. */
export async function hasBegunRestore(roots: WorkspaceRoots): Promise<boolean> {
  const restored = placesOf(roots).map(place => exists(place.restored));
  return (await Promise.all(restored)).includes(true);
}

/**
 * Finishes a decided restore, undoes one whose restored files are gone, and clears leftovers. Says
 * "completed" also for a switch that ended when nobody was left to hear of it.
 */
export async function completeSwitch(
  roots: WorkspaceRoots,
  onStep: (step: EngineStep) => void,
): Promise<SwitchOutcome> {
  const outcome = await switchToRestored(roots, onStep);
  const untold = switchedPath(roots.root);
  if (!(await exists(untold))) return outcome;
  await removeDurably(untold);
  return { ...outcome, state: 'completed' };
}

/** The same, but the end is noted for the next `completeSwitch`: the caller may yet be killed. */
export async function switchToRestored(
  roots: WorkspaceRoots,
  onStep: (step: EngineStep) => void,
): Promise<SwitchOutcome> {
  const record = switchRecordPath(roots.root);
  const id = (await readOptional(record))?.toString();
  const places = placesOf(roots);
  if (id === undefined) {
    await clear(places);
    return { state: 'none', previousStoreKept: false };
  }
  const there = await Promise.all(
    places.map(
      async ({ live, restored }) => (await bears(live, id)) || (await bears(restored, id)),
    ),
  );
  if (!there.every(Boolean)) {
    for (const place of places) await bringBack(place);
    await removeDurably(record);
    await clear(places);
    return { state: 'abandoned', previousStoreKept: false };
  }
  const [files, database] = places;
  await setAside(files, id);
  onStep('store-set-aside');
  await putInPlace(files, id);
  onStep('store-placed');
  await setAside(database, id);
  await putInPlace(database, id);
  onStep('pointer-moved');
  const removed = await clear(places);
  if (removed) onStep('previous-removed');
  await renameWhenFree(record, switchedPath(roots.root));
  await removeMarks(roots).catch(() => {});
  onStep('finished');
  return { state: 'completed', previousStoreKept: !removed };
}

/**
 * A mark that stays harms nobody: every restore has its own. Yet without them a record that a power
 * cut brought back would be taken for one whose files are gone, so its end comes to the disk first.
 */
async function removeMarks(roots: WorkspaceRoots): Promise<void> {
  await flushFolder(roots.root);
  for (const { live } of placesOf(roots)) await rm(join(live, RESTORE_MARK), { force: true });
}

/** Removes what broken-off restores and finished switches left; false when some of it stays. */
export async function clearLeftovers(roots: WorkspaceRoots): Promise<boolean> {
  return clear(placesOf(roots));
}

function placesOf({ root, fileStoreRoot }: WorkspaceRoots): readonly [Place, Place] {
  return [placeOf(root, fileStoreRoot), placeOf(root, databaseFolder(root))];
}

/** Beside each other, so that a rename moves them whole. */
function placeOf(root: string, live: string) {
  return { root, live, restored: `${live}.restored`, previous: `${live}.previous` };
}

async function bears(folder: string, id: string): Promise<boolean> {
  return (await readOptional(join(folder, RESTORE_MARK)))?.toString() === id;
}

async function setAside({ root, live, previous }: Place, id: string): Promise<void> {
  if (await bears(live, id)) return;
  // With a previous folder there, the live one is only what a start made anew in its place.
  if (await exists(previous)) await discard(root, live);
  else await renameWhenFree(live, previous);
  await flushFolder(dirname(live));
}

async function putInPlace({ live, restored }: Place, id: string): Promise<void> {
  if (!(await bears(live, id))) await renameWhenFree(restored, live);
  await flushFolder(dirname(live));
}

async function bringBack({ root, live, previous }: Place): Promise<void> {
  if (!(await exists(previous))) return;
  await discard(root, live);
  await renameWhenFree(previous, live);
  await flushFolder(dirname(live));
}

async function clear(places: readonly Place[]): Promise<boolean> {
  const removals = await Promise.allSettled(
    places.flatMap(({ root, restored, previous }) => [
      discard(root, restored),
      discard(root, previous),
    ]),
  );
  return removals.every(({ status }) => status === 'fulfilled');
}

async function removeDurably(file: string): Promise<void> {
  await rm(file, { force: true });
  await flushFolder(dirname(file));
}

function exists(path: string): Promise<boolean> {
  return succeeds(lstat(path));
}
