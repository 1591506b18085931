import { randomBytes } from 'node:crypto';
import { statSync, truncateSync } from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { isDiskFull } from './atomic-file.ts';
import { succeeds } from './guarded.ts';
import { serialQueue } from './queues.ts';

const STEP_BYTES = 64 * 1024;

export type DiskReserve = ReturnType<typeof diskReserve>;

/**
 * Room that is held for what must go on where the disk is full: without it nobody could get in
 * there, or delete anything.
 */
export function diskReserve(path: string, bytes: number) {
  const size = () => statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  // Two at once would each take back what both had used.
  const turns = serialQueue();

  async function fillUpTo(most: number) {
    const missing = most - size();
    // Of zeros some disks would keep the number alone.
    if (missing > 0) await succeeds(appendFile(path, randomBytes(missing), { mode: 0o600 }));
  }

  async function makeRoomFor<T>(work: () => T | Promise<T>, leaves: number): Promise<T> {
    for (;;) {
      try {
        return await work();
      } catch (error) {
        const held = size();
        if (held <= leaves || !isDiskFull(error)) throw error;
        truncateSync(path, Math.max(leaves, held - STEP_BYTES));
      }
    }
  }

  async function useFor<T>(work: () => T | Promise<T>, leaves: number): Promise<T> {
    const before = size();
    try {
      return await makeRoomFor(work, leaves);
    } finally {
      // At once: whatever else fills the disk would soon have what the work did not take.
      await fillUpTo(before);
    }
  }

  return Object.freeze({
    /** Does the work, and lets go of as much as it takes; `leaves` is held for what matters more. */
    use: <T>(work: () => T | Promise<T>, leaves: number = 0) =>
      turns.run(() => useFor(work, leaves)),
    /** Takes back what was used, as far as there is room. */
    fill: () => turns.run(() => fillUpTo(bytes)),
  });
}
