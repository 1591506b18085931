import { writeFile } from 'node:fs/promises';
import { dirname, isAbsolute, join } from 'node:path';
import { clearLeftFolders, makeRunFolder, takeRunFolderAway } from '../../../shared/run-folders.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';

const DRAG_STAGE_DIR_NAME = 'kelvora-drag-stage';
/** Small pictures that pages use again and again: they stay until the workspace locks. */
const DRAG_ICON_FILENAME = 'tovrel-drag-icon.png';
const DRAG_STAGE_TTL_MS = 15 * 60_000;
const DRAG_STAGE_POST_DRAG_CLEANUP_MS = 60_000;

interface DragStagePorts {
  readonly application: Pick<PageDesktop['application'], 'folder'>;
  readonly clock: Clock;
}

/**
 * Copies of files that lie outside the workspace for as long as the person may drag them into
 * another program. Each lies in a folder of its own, so that it can bear its true name.
 */
export function createDragStage({ application, clock }: DragStagePorts) {
  const temporary = application.folder('temp');
  /** The copies that are there, each with what calls off its removal. */
  const staged = new Map<string, () => void>();

  function removeAfter(path: string, ms: number) {
    staged.get(path)?.();
    const callOff = clock.after(ms, () => remove(path));
    staged.set(path, callOff);
  }

  function remove(path: string) {
    staged.get(path)?.();
    if (staged.delete(path)) takeRunFolderAway(dirname(path));
  }

  void clearLeftFolders(temporary, DRAG_STAGE_DIR_NAME);

  return Object.freeze({
    /** Answers where the copy lies. */
    async stage(name: string, bytes: Uint8Array): Promise<string> {
      if (!isAbsolute(temporary)) throw new Error('DRAG_STAGE_TEMP_UNAVAILABLE');
      const folder = makeRunFolder(temporary, DRAG_STAGE_DIR_NAME);
      const path = join(folder, name);
      try {
        await writeFile(path, bytes, { mode: 0o600 });
      } catch (error) {
        takeRunFolderAway(folder);
        throw error;
      }
      staged.set(path, () => {});
      if (name !== DRAG_ICON_FILENAME) removeAfter(path, DRAG_STAGE_TTL_MS);
      return path;
    },
    /** Whether it was staged here. */
    holds: (path: unknown): path is string => typeof path === 'string' && staged.has(path),
    remove,
    /** The program that got the file may still be reading it. */
    dragged(path: string) {
      if (staged.has(path)) removeAfter(path, DRAG_STAGE_POST_DRAG_CLEANUP_MS);
    },
    /** At a lock nothing of the workspace stays outside it. */
    clearAllDragStages() {
      for (const path of [...staged.keys()]) remove(path);
    },
  });
}
