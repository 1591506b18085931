import { randomBytes } from 'node:crypto';
import { statSync, truncateSync } from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import { succeeds } from '../../../src/shared/guarded.ts';
import { hasCode } from '../engine-error.ts';
import { isEnough, measureSpace } from './disk-space.ts';

/**
 * Room that the workspace holds for what must go on where the disk is full: without it nobody could
 * get in there, or delete anything.
 */
export interface DiskReserve {
  /** Does the work, and lets go of as much as it takes. */
  use<T>(work: () => T): T;
  /** Takes back what was used, unless the disk is short of room. */
  fill(): Promise<void>;
}

/** So far the database's journal grows before it begins anew in its own room. */
const RESERVE_BYTES = 5 * 1024 * 1024;
const STEP_BYTES = 64 * 1024;

export function diskReserve(root: string): DiskReserve {
  const path = join(root, 'reserve');
  const size = () => statSync(path, { throwIfNoEntry: false })?.size ?? 0;

  return Object.freeze<DiskReserve>({
    use(work) {
      for (;;) {
        try {
          return work();
        } catch (error) {
          const held = size();
          if (held === 0 || !hasCode(error, 'SQLITE_FULL')) throw error;
          truncateSync(path, Math.max(0, held - STEP_BYTES));
        }
      }
    },
    async fill() {
      const missing = RESERVE_BYTES - size();
      if (missing <= 0 || !isEnough(measureSpace([{ path: root, bytes: missing }]))) return;
      // Of zeros some disks would keep the number alone. A part of it is as good.
      await succeeds(appendFile(path, randomBytes(missing), { mode: 0o600 }));
    },
  });
}
