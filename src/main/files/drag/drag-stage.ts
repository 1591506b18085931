import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { deleteTree } from '../../../shared/delete-tree.ts';
import { safely } from '../../../shared/guarded.ts';
import {
  type OwnTemporaryFolder,
  ownTemporaryFolder,
} from '../../../shared/own-temporary-folder.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { isAbsolutePath, isPathInside } from '../../utils/path-rules.ts';
import { removeOld } from '../remove-old.ts';

const DRAG_STAGE_DIR_NAME = 'kelvora-drag-stage';
/** Small pictures that pages use again and again: they stay until the workspace locks. */
const DRAG_ICON_FILENAME = 'tovrel-drag-icon.png';
const DRAG_STAGE_TTL_MS = 15 * 60_000;
const DRAG_STAGE_POST_DRAG_CLEANUP_MS = 60_000;
const DRAG_STAGE_BUILD_FOLDER_RE = /^[a-z\d][a-z\d._-]{0,63}$/i;
const DRAG_STAGE_UNKNOWN_BUILD_FOLDER = 'unknown-build';
const DRAG_STAGE_ENTRY_RE = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
const OWNER_ONLY = { folder: 0o700, file: 0o600 };

export interface DragStagePorts {
  readonly application: Pick<PageDesktop['application'], 'folder' | 'platform'>;
  readonly clock?: Clock | undefined;
}

/**
 * Copies of files that lie outside the workspace for as long as the person may drag them into
 * another program. Each lies in a folder of its own, so that it can bear its true name.
 */
export function createDragStage({ application, clock = systemClock }: DragStagePorts) {
  const { platform } = application;
  const cleanUps = new Map<string, () => void>();

  function dragStageParent(): OwnTemporaryFolder {
    const temporary = safely(() => application.folder('temp'), '');
    if (!isAbsolute(temporary)) throw new Error('DRAG_STAGE_TEMP_UNAVAILABLE');
    return ownTemporaryFolder(temporary, DRAG_STAGE_DIR_NAME);
  }

  /** Profiles stage apart, and none sweeps what another has staged. */
  function dragStageRoot(parent = dragStageParent().path): string {
    const profile = basename(application.folder('userData'));
    const isPlain = DRAG_STAGE_BUILD_FOLDER_RE.test(profile);
    return join(parent, isPlain ? profile : DRAG_STAGE_UNKNOWN_BUILD_FOLDER);
  }

  async function sweepStaleDragStages(): Promise<void> {
    for (const parent of dragStageParent().left()) {
      await deleteTree(dragStageRoot(parent)).catch(() => {});
      // Older versions staged beside the profiles' folders.
      const older = { name: DRAG_STAGE_ENTRY_RE, olderThanMs: DRAG_STAGE_TTL_MS };
      await removeOld(parent, { ...older, nowMs: clock.now() });
    }
  }

  function cleanUpAfter(path: string, ms: number) {
    cleanUps.get(path)?.();
    const cancel = clock.after(ms, () => void remove(path));
    cleanUps.set(path, cancel);
  }

  function holds(path: unknown): path is string {
    if (!isAbsolutePath(path, platform)) return false;
    return safely(() => isPathInside(dragStageRoot(), path, platform), false);
  }

  async function remove(path: string): Promise<void> {
    cleanUps.get(path)?.();
    cleanUps.delete(path);
    const folder = dirname(path);
    if (holds(folder)) await deleteTree(folder).catch(() => {});
  }

  const sweptAtStart = sweepStaleDragStages();
  // Whoever asks how it went is told; nobody has to.
  sweptAtStart.catch(() => {});

  return Object.freeze({
    /** Rejects when what an earlier run left could not be swept; staging works all the same. */
    sweptAtStart,
    /** Answers where the copy lies. */
    async stage(name: string, bytes: Uint8Array): Promise<string> {
      await sweptAtStart.catch(() => {});
      dragStageParent().prepare();
      const path = join(dragStageRoot(), randomUUID(), name);
      await mkdir(dirname(path), { recursive: true, mode: OWNER_ONLY.folder });
      try {
        await writeFile(path, bytes, { mode: OWNER_ONLY.file });
      } catch (error) {
        await remove(path);
        throw error;
      }
      if (name !== DRAG_ICON_FILENAME) cleanUpAfter(path, DRAG_STAGE_TTL_MS);
      return path;
    },
    /** Whether it was staged here, by its path alone. */
    holds,
    remove,
    /** The program that got the file may still be reading it. */
    dragged(path: string) {
      if (holds(path)) cleanUpAfter(path, DRAG_STAGE_POST_DRAG_CLEANUP_MS);
    },
    /** At a lock nothing of the workspace stays outside it. */
    async clearAllDragStages(): Promise<void> {
      for (const cancel of cleanUps.values()) cancel();
      cleanUps.clear();
      await sweepStaleDragStages();
    },
  });
}
