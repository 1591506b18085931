import { randomUUID } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { type Log, safely } from '../shared/guarded.ts';
import { requireLocks, takeLockFile } from '../shared/lock-file.ts';
import { listOf, text } from '../shared/strict-read.ts';
import { type Clock, every, systemClock, wait } from '../shared/timers.ts';
import { watchFolder } from '../shared/watch-folder.ts';

export interface InstanceLock {
  release(): void;
}

interface HearingPorts {
  readonly log: Log;
  readonly clock: Clock;
  readonly watch: typeof watchFolder;
}

export type InstanceLockPorts = Partial<HearingPorts>;

const LOOK_EVERY_MS = 1000;
const RETRY_MS = 50;
/** A program at work takes a message at once, and one that looks by itself within a second. */
const TAKEN_WITHIN_MS = 5000;
const ARGUMENTS = listOf(text(1 << 16, { least: 0 }), 1000);

/**
 * One program for each profile folder. `told`: another one holds it, and has heard what this one was
 * started with. `unheard`: whoever holds it takes no message.
 */
export async function takeInstanceLock(
  folder: string,
  args: readonly string[],
  onSecondStart: (args: readonly string[]) => void,
  { log = () => {}, clock = systemClock, watch = watchFolder }: InstanceLockPorts = {},
): Promise<InstanceLock | 'told' | 'unheard'> {
  const messages = join(folder, 'second-starts');
  mkdirSync(messages, { recursive: true, mode: 0o700 });
  const take = () => takeLockFile(join(folder, 'instance.lock'));
  const unlock = take() ?? (await tellHolder(leaveMessage(messages, args), take, clock));
  if (typeof unlock === 'string') return unlock;
  readMessages(messages);
  const stopHearing = hearChanges(messages, { log, clock, watch }, () => {
    for (const message of readMessages(messages)) onSecondStart(message);
  });
  return Object.freeze({
    release() {
      stopHearing();
      unlock();
    },
  });
}

/** The holder may also end meanwhile: then the lock is this program's. */
async function tellHolder(
  message: string,
  take: () => (() => void) | null,
  clock: Clock,
): Promise<(() => void) | 'told' | 'unheard'> {
  // A process without a screen would end in the midst: no wait of ours keeps it alive.
  const keepsAlive = setInterval(() => {}, TAKEN_WITHIN_MS);
  try {
    const leftAt = clock.elapsed();
    while (clock.elapsed() - leftAt < TAKEN_WITHIN_MS) {
      await wait(clock, RETRY_MS);
      if (!existsSync(message)) return 'told';
      const unlock = take();
      if (unlock !== null) return unlock;
    }
    return 'unheard';
  } finally {
    clearInterval(keepsAlive);
  }
}

/** Looks by itself where the system tells of no change, as when all its watchers are taken. */
function hearChanges(
  folder: string,
  { log, clock, watch }: HearingPorts,
  look: () => void,
): () => void {
  let stop = () => {};
  const lookOften = () => {
    stop();
    log('the system watches no folder for Kelvora: second starts are looked for every second');
    stop = every(clock, LOOK_EVERY_MS, look);
  };
  try {
    const watcher = watch(folder, look, lookOften);
    stop = () => watcher.close();
  } catch {
    lookOften();
  }
  return () => stop();
}

/** Under its name only once it is whole, since the holder reads at once. */
function leaveMessage(folder: string, args: readonly string[]): string {
  requireLocks(folder);
  const file = join(folder, randomUUID());
  // On a full disk it stays empty, and calls the holder all the same.
  safely(() => writeFileSync(file, JSON.stringify(args), { mode: 0o600 }), undefined);
  const message = `${file}.json`;
  renameSync(file, message);
  return message;
}

function readMessages(folder: string): readonly (readonly string[])[] {
  // Removing the workspace takes the folder away under the running program.
  const names = safely(() => readdirSync(folder), []).filter(name => name.endsWith('.json'));
  return names.map(name => {
    const file = join(folder, name);
    const message: unknown = safely(() => JSON.parse(readFileSync(file, 'utf8')), null);
    rmSync(file, { force: true });
    return ARGUMENTS(message) ? message : [];
  });
}
