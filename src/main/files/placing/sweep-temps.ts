import { lstat } from 'node:fs/promises';
import { unlessMissing } from '../../../shared/atomic-file.ts';
import type { Log } from '../../../shared/guarded.ts';
import { isAbsolutePath, pathRules } from '../../utils/path-rules.ts';
import {
  type RemovalPorts,
  removeTemporaryFile,
  SAVE_TO_COMPUTER_TEMP_NAME_PATTERN,
} from './temporary-files.ts';
import type { TempsJournal } from './temps-journal.ts';

interface SweepPorts extends RemovalPorts {
  readonly platform: NodeJS.Platform;
  readonly journal: TempsJournal;
  readonly warn: Log;
}

/**
 * Removes what an earlier run left behind, and answers how many files that were. A path leaves the
 * journal only once its file is gone or proves not to be ours, so that a run that ends in the middle
 * forgets nothing.
 */
export async function sweepAbandonedTemps(ports: SweepPorts): Promise<number> {
  const { platform, journal, warn } = ports;
  let removed = 0;
  for (const path of journal.list()) {
    try {
      if (isTemporaryPath(path, platform)) {
        const found = await unlessMissing(lstat(path), null);
        if (found === null || found.isFile()) await removeTemporaryFile(path, ports);
        if (found?.isFile()) removed += 1;
      }
    } catch {
      // Perhaps the next start can remove it.
      continue;
    }
    journal.remove(path);
  }
  if (removed > 0) warn(`removed ${removed} temporary file(s) left by an earlier run`);
  return removed;
}

/** The journal is a file like any other: it must not be able to name a person's document. */
function isTemporaryPath(path: string, platform: NodeJS.Platform): boolean {
  const name = pathRules(platform).basename(path);
  return isAbsolutePath(path, platform) && SAVE_TO_COMPUTER_TEMP_NAME_PATTERN.test(name);
}
