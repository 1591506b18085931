import { lstatSync, mkdtempSync, rmSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { deleteTree } from './delete-tree.ts';
import { safely, succeeds } from './guarded.ts';

/** None outlives the program. */
const made = new Set<string>();
process.once('exit', () => made.forEach(takeRunFolderAway));

/**
 * Holds a file for a while among those of all who use the computer. Its name ends at random: whoever
 * could make it first would keep the person out, or read what comes into it.
 */
export function makeRunFolder(shared: string, name: string): string {
  const folder = mkdtempSync(join(shared, `${name}-${process.pid}-${Math.floor(uptime())}-`));
  made.add(folder);
  return folder;
}

/** What another program still reads, such as a virus scanner, goes at the end or the next start. */
export function takeRunFolderAway(folder: string): void {
  safely(() => {
    rmSync(folder, { recursive: true, force: true });
    made.delete(folder);
  }, undefined);
}

/** What runs have left that were killed: nobody asks for it any more. */
export async function clearLeftFolders(
  shared: string,
  name: string,
  meet: (folder: string) => Promise<unknown> = async () => {},
): Promise<void> {
  // Older versions had one folder for each person, and before that one for all.
  const left = new RegExp(`^${name}(?:-(\\d+(?:-\\d+)?)-[A-Za-z0-9]{6}|-\\d+)?$`);
  for (const found of await readdir(shared).catch(() => [])) {
    const [isOurs, run = ''] = left.exec(found) ?? [];
    const folder = join(shared, found);
    if (!isOurs || made.has(folder) || isOtherRunAlive(run) || !isOwnFolder(folder)) continue;
    await meet(folder);
    await succeeds(deleteTree(folder));
  }
}

/**
 * A new start of the computer deals the numbers anew; dates tell nothing of it, since the person may
 * have set the clock. Who may not be asked is somebody else's, and no run of this person.
 */
function isOtherRunAlive(run: string): boolean {
  const [pid = 0, upAtFirst = 0] = run.split('-').map(Number);
  if (pid === 0 || pid === process.pid || uptime() < upAtFirst) return false;
  return safely(() => process.kill(pid, 0), false);
}

/** Never through a link: it may lead anywhere. */
export function isOwnFolder(path: string): boolean {
  const found = safely(() => lstatSync(path), null);
  return found?.isDirectory() === true && [found.uid, undefined].includes(process.getuid?.());
}
