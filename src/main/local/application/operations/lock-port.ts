import { once } from '../../../../shared/queues.ts';
import type { LockCause } from '../../access/access-snapshot.ts';
import type { LocalWorkspaceAccess } from '../../access/workspace-access.ts';

type LockListener = (cause: LockCause) => void;

/** What the page windows ask of the lock; they may ask before there is one. */
export function lockPort(access: () => LocalWorkspaceAccess | null) {
  const entries = new Set<{ readonly listener: LockListener; remove: () => void }>();
  const port = Object.freeze({
    /** Null while locked. */
    unlockedEpoch: () => access()?.unlockedEpoch() ?? null,
    onLockStarted(listener: LockListener) {
      const entry = { listener, remove: access()?.onLockStarted(listener) ?? (() => {}) };
      entries.add(entry);
      return once(() => {
        entries.delete(entry);
        entry.remove();
      });
    },
  });
  return Object.freeze({
    port,
    /** Hands the listeners that came early to the access just made. */
    attach(made: LocalWorkspaceAccess) {
      for (const entry of entries) entry.remove = made.onLockStarted(entry.listener);
    },
  });
}
