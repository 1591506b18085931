import { unlessMissing } from '../../../shared/atomic-file.ts';
import { type ReasonedRefusal, refusedBecause } from '../../../shared/coded-error.ts';
import type { SaveToComputerFailure } from '../../../shared/contracts/save-to-computer.ts';
import type { Disk } from './disk.ts';
import { errnoOf, readFailureCode } from './disk-failures.ts';

export type PlacementRefusal = ReasonedRefusal<SaveToComputerFailure>;

export function unsaved(
  reason: string,
  code: SaveToComputerFailure = 'write_failed',
): PlacementRefusal {
  return refusedBecause(code, reason);
}

interface Target {
  readonly ok: true;
  /** No file stands at the name. */
  readonly absent: boolean;
  /** What a file that takes the place of this one gets; Windows has no such bits. */
  readonly mode: number | null;
}

const READ_AND_WRITE = 0o666;

/** Whether a file can stand at the name. A link is never followed: it could lead anywhere. */
export async function checkTarget(
  folder: string,
  target: string,
  { lstat }: Pick<Disk, 'lstat'>,
  platform: NodeJS.Platform,
): Promise<Target | PlacementRefusal> {
  const unreadable = (what: string) => (error: unknown) =>
    unsaved(`${what} cannot be read (${errnoOf(error)})`, readFailureCode(error));

  const parent = await lstat(folder).catch(unreadable('the target folder'));
  if ('reason' in parent) return parent;
  if (parent.isSymbolicLink()) return unsaved('the target folder is a link', 'location_refused');
  if (!parent.isDirectory()) {
    return unsaved('the target folder is not a folder', 'location_refused');
  }
  const found = await unlessMissing(lstat(target), null).catch(unreadable('the chosen file'));
  if (found === null) return { ok: true, absent: true, mode: null };
  if ('reason' in found) return found;
  if (found.isSymbolicLink()) return unsaved('the chosen name is a link', 'location_refused');
  if (!found.isFile()) return unsaved('the chosen name is not a regular file', 'location_refused');
  return {
    ok: true,
    absent: false,
    mode: platform === 'win32' ? null : found.mode & READ_AND_WRITE,
  };
}
