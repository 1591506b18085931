import type { Log } from '../../../shared/guarded.ts';
import { keyedQueue } from '../../../shared/queues.ts';
import type { Clock } from '../../../shared/timers.ts';
import { lexicalPathKey } from '../../utils/path-rules.ts';
import { checkTarget, type PlacementRefusal, unsaved } from './check-target.ts';
import type { Disk } from './disk.ts';
import { errnoOf, replaceFailureCode, writeFailureCode } from './disk-failures.ts';
import type { TempRemovals } from './temp-removals.ts';
import { whileHeld } from './while-held.ts';

/** A whole file that waits under a temporary name beside its own. */
export interface FinishedFile {
  readonly temporary: string;
  readonly folder: string;
  readonly target: string;
  /** Nothing stood there when the person chose the name, so nobody agreed to replace anything. */
  readonly targetWasAbsent: boolean;
  /** Nobody wants the file any more. */
  readonly ended: AbortSignal;
}

interface PlacingPorts {
  readonly platform: NodeJS.Platform;
  readonly disk: Disk;
  readonly clock: Clock;
  readonly removals: TempRemovals;
  readonly warn: Log;
}

const APPEARED = unsaved('a file appeared at the chosen name after the dialog');
const ENDED = unsaved('the save ended before the file was in place');

/** Gives finished files their names, one after the other where they want the same one. */
export function filePlacing(ports: PlacingPorts) {
  const { platform, disk, removals, warn } = ports;
  const targets = keyedQueue<string>();

  async function place(file: FinishedFile): Promise<PlacementRefusal | null> {
    if (file.ended.aborted) return ENDED;
    const taken = await refusalOfTarget(file);
    if (taken !== null) return taken;
    if (file.ended.aborted) return ENDED;
    try {
      if (file.targetWasAbsent) return await placeWithoutReplacing(file);
      await renameIntoPlace(file);
      return null;
    } catch (error) {
      const codeOf = file.targetWasAbsent ? writeFailureCode : replaceFailureCode;
      return unsaved(`the file could not be put in place (${errnoOf(error)})`, codeOf(error));
    }
  }

  async function refusalOfTarget(file: FinishedFile): Promise<PlacementRefusal | null> {
    const now = await checkTarget(file.folder, file.target, disk, platform);
    if (!now.ok) return now;
    return file.targetWasAbsent && !now.absent ? APPEARED : null;
  }

  /** A link, unlike a rename, fails where a file stands. */
  async function placeWithoutReplacing(file: FinishedFile): Promise<PlacementRefusal | null> {
    try {
      await whileHeld(ports, () => disk.link(file.temporary, file.target));
    } catch (error) {
      if (errnoOf(error) === 'EEXIST') return APPEARED;
      warn(`the volume took no hard link (${errnoOf(error)}); placing the file by rename`);
      const taken = await refusalOfTarget(file);
      if (taken === null) await renameIntoPlace(file);
      return taken;
    }
    await removals.remove(file.temporary);
    return null;
  }

  async function renameIntoPlace({ temporary, target }: FinishedFile): Promise<void> {
    await whileHeld(ports, () => disk.rename(temporary, target));
    // The temporary name is gone, but the journal may forget it only once the folder has been flushed.
    await removals.remove(temporary);
  }

  return Object.freeze({
    /** Null: the file stands at its name. Else the name is as it was. */
    place: (file: FinishedFile) =>
      targets.run(lexicalPathKey(file.target, platform), () => place(file)),
  });
}
