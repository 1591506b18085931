import { rmSync } from 'node:fs';
import type { Log } from '../../../shared/guarded.ts';
import { errnoOf } from './disk-failures.ts';
import { type RemovalPorts, removeTemporaryFile } from './temporary-files.ts';
import type { TempsJournal } from './temps-journal.ts';

interface TempRemovalPorts extends RemovalPorts {
  readonly journal: TempsJournal;
  readonly warn: Log;
}

export type TempRemovals = ReturnType<typeof tempRemovals>;

/** Takes temporary files away, and remembers those that would not go. */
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
    /** At the end of the run, when nothing is waited for any more. The next start tries the rest. */
    removeAllNow(unfinished: readonly string[]): void {
      for (const path of [...owed, ...unfinished]) {
        try {
          rmSync(path);
          gone(path);
        } catch {
          // It stays in the journal, also where it only seems gone with its folder.
        }
      }
    },
  });
}
