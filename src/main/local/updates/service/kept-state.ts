import { type Log, succeeds } from '../../../../shared/guarded.ts';
import { serialQueue } from '../../../../shared/queues.ts';
import type { Clock } from '../../../../shared/timers.ts';
import { compareVersions, readVersion, type Version } from '../signed/version.ts';
import {
  freshServiceState,
  readServiceState,
  type ServiceState,
  withState,
  writeServiceState,
} from './service-state.ts';

/** What the service remembers: changed in memory at once, and on the disk right after. */
export type KeptState = ReturnType<typeof keptState>;

export function keptState({
  folder,
  installed,
  clock,
  log,
}: {
  readonly folder: string;
  readonly installed: Version;
  readonly clock: Clock;
  readonly log: Log;
}) {
  const writes = serialQueue();
  let state = freshServiceState(installed.text, clock.now());

  async function write(): Promise<boolean> {
    const isWritten = await writes.run(() => succeeds(writeServiceState(folder, state)));
    if (!isWritten) log('update: the service state could not be written');
    return isWritten;
  }

  return Object.freeze({
    /**
     * Reads it from the disk, before anything changes it; true: this version starts here for the first time.
     */
    async open() {
      const stored = await readServiceState(folder);
      const isFirstStart = stored?.version !== installed.text;
      if (stored && !isFirstStart) {
        state = stored;
        return false;
      }
      if (stored) {
        const { refused } = stored;
        state = withState(state, { refused, updated: updatedFrom(stored, installed) });
      }
      await write();
      return true;
    },
    current: () => state,
    /** False: it couldn't be written, and holds for this run alone. */
    change(change: Parameters<typeof withState>[1]) {
      state = withState(state, change);
      return write();
    },
  });
}

/** Only a version that waited here while an older one ran was installed by this service. */
function updatedFrom(
  { version, pending }: ServiceState,
  installed: Version,
): ServiceState['updated'] {
  const before = readVersion(version);
  const came =
    before && pending?.version === installed.text && compareVersions(before, installed) < 0;
  return came ? { from: version, notes: pending.notes, told: false } : null;
}
