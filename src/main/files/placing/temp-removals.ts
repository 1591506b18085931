import { closeSync, fsyncSync, openSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Log } from '../../../shared/guarded.ts';
import { errnoOf } from './disk-failures.ts';
import { type RemovalPorts, removeTemporaryFile } from './temporary-files.ts';
import type { TempsJournal } from './temps-journal.ts';

interface TempRemovalPorts extends RemovalPorts {
  readonly journal: TempsJournal;
  readonly warn: Log;
}

export type TempRemovals = ReturnType<typeof tempRemovals>;

/** Deletes temporary files, and remembers those that could not be deleted. */
export function tempRemovals(ports: TempRemovalPorts) {
  const { journal, warn } = ports;
  const owed = new Set<string>();

  function gone(path: string) {
    owed.delete(path);
    journal.remove(path);
  }

  return Object.freeze({
    async remove(path: string): Promise<void> {
      owed.add(path);
      try {
        await removeTemporaryFile(path, ports);
        gone(path);
      } catch (error) {
        warn(`the temporary file could not be removed (${errnoOf(error)})`);
      }
    },
    /**
     * Deletes all remaining temporary files synchronously when the app exits. Whatever can't be deleted or flushed
     * stays in the journal, so that the next start deletes it.
     */
    removeAllNow(unfinished: readonly string[]): void {
      for (const path of [...owed, ...unfinished]) {
        try {
          // Fails if the file is missing, because it may be on a memory stick that was pulled out.
          rmSync(path);
          flushFolderSync(dirname(path));
          gone(path);
        } catch {}
      }
    },
  });
}

function flushFolderSync(folder: string): void {
  if (process.platform === 'win32') return;
  const handle = openSync(folder, 'r');
  try {
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
}
