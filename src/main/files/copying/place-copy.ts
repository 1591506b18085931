/*
 * Puts a finished temporary file under its final name without replacing anything. placeCopy goes
 * through the numbered names and queues on each; takesName tries a hard link, and renamesInto
 * takes over where linking fails. Both answer false for a taken name, which sends the loop on to
 * the next number, while other disk failures end the search by throwing. After a link the
 * temporary name still stands; after a rename it is gone.
 */
import { unlessMissing } from '../../../shared/atomic-file.ts';
import { codeOf } from '../../../shared/coded-error.ts';
import { numberedName } from '../../../shared/file-name-room.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { KeyedQueue } from '../../../shared/queues.ts';
import type { Clock } from '../../../shared/timers.ts';
import { lexicalPathKey, pathRules } from '../../utils/path-rules.ts';
import { errnoOf, writeFailureCode } from '../placing/disk-failures.ts';
import { whileHeld } from '../placing/while-held.ts';
import type { CopyDisk } from './copy-disk.ts';
import { CopyEnded, diskStep } from './copy-ended.ts';

const COPY_NAME_NUMBER_MAX = 1000;

export interface PlacingPorts {
  readonly platform: NodeJS.Platform;
  readonly disk: Pick<CopyDisk, 'link' | 'lstat' | 'rename'>;
  /** Two copies at once try one name after the other. */
  readonly names: KeyedQueue<string>;
  readonly clock: Clock;
  readonly log: Log;
}

/**
 * Gives a finished file the first free name of `name`, `name (2)` and so on, and answers its path. No
 * file that stands there is ever replaced.
 */
export async function placeCopy(
  ports: PlacingPorts,
  temporary: string,
  folder: string,
  name: string,
): Promise<string> {
  const { platform, names } = ports;
  for (let number = 1; number <= COPY_NAME_NUMBER_MAX; number += 1) {
    const target = pathRules(platform).join(folder, numberedName(name, number));
    // renamesInto looks first and renames afterwards. Without one queue per target, two copies
    // could both find the name free, and the later rename would replace the earlier file.
    const key = lexicalPathKey(target, platform);
    if (await names.run(key, () => takesName(ports, temporary, target))) return target;
  }
  throw new CopyEnded('write_failed', 'every numbered name is taken');
}

/** False: the name is taken. */
async function takesName(ports: PlacingPorts, from: string, to: string): Promise<boolean> {
  try {
    await whileHeld(ports, () => ports.disk.link(from, to));
    return true;
  } catch (error) {
    // A link fails by itself when the target exists, so no look beforehand is needed. Any other
    // code leads to the rename.
    if (codeOf(error, null) === 'EEXIST') return false;
    const code = errnoOf(error);
    ports.log(`local-files copy: the volume took no hard link (${code}); placing by rename`);
    return renamesInto(ports, from, to);
  }
}

async function renamesInto(ports: PlacingPorts, from: string, to: string): Promise<boolean> {
  const { disk } = ports;
  const failed = () => 'write_failed' as const;
  // A rename would silently replace a file that stands there, so a found entry answers false
  // before it.
  const standing = await diskStep('the name cannot be checked', failed, () =>
    unlessMissing(disk.lstat(to), null),
  );
  if (standing !== null) return false;
  await diskStep('the file could not be put in place', writeFailureCode, () =>
    whileHeld(ports, () => disk.rename(from, to)),
  );
  return true;
}
