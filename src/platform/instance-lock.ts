import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Log, safely } from '../shared/guarded.ts';
import { takeLockFile } from '../shared/lock-file.ts';
import { listOf, text } from '../shared/strict-read.ts';
import { every, systemClock } from '../shared/timers.ts';
import { watchFolder } from '../shared/watch-folder.ts';

export interface InstanceLock {
  release(): void;
}

export interface InstanceLockPorts {
  readonly log?: Log | undefined;
  readonly watch?: typeof watchFolder;
}

const LOOK_EVERY_MS = 1000;
const ARGUMENTS = listOf(text(1 << 16, { least: 0 }), 1000);

/**
 * One program for each profile folder. Null: another program holds it, and has been told what this one was
 * started with.
 */
export function takeInstanceLock(
  folder: string,
  args: readonly string[],
  onSecondStart: (args: readonly string[]) => void,
  { log = () => {}, watch = watchFolder }: InstanceLockPorts = {},
): InstanceLock | null {
  const messages = join(folder, 'second-starts');
  mkdirSync(messages, { recursive: true, mode: 0o700 });
  const unlock = takeLockFile(join(folder, 'instance.lock'));
  if (unlock === null) {
    leaveMessage(messages, args);
    return null;
  }
  const clear = () => readMessages(messages);
  clear();
  const stopHearing = hearChanges(messages, { log, watch }, () => {
    for (const message of readMessages(messages)) onSecondStart(message);
  });
  return Object.freeze({
    release() {
      stopHearing();
      unlock();
    },
  });
}

/** Looks by itself where the system tells of no change, as when all its watchers are taken. */
function hearChanges(
  folder: string,
  { log, watch }: { readonly log: Log; readonly watch: typeof watchFolder },
  look: () => void,
): () => void {
  let stop = () => {};
  const lookOften = () => {
    stop();
    log('the system watches no folder for Kelvora: second starts are looked for every second');
    stop = every(systemClock, LOOK_EVERY_MS, look);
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
function leaveMessage(folder: string, args: readonly string[]) {
  const file = join(folder, randomUUID());
  writeFileSync(file, JSON.stringify(args), { mode: 0o600 });
  renameSync(file, `${file}.json`);
}

function readMessages(folder: string): readonly (readonly string[])[] {
  // Removing the workspace takes the folder away under the running program.
  const names = safely(() => readdirSync(folder), []).filter(name => name.endsWith('.json'));
  return names.flatMap(name => {
    const file = join(folder, name);
    const message: unknown = safely(() => JSON.parse(readFileSync(file, 'utf8')), null);
    rmSync(file, { force: true });
    return ARGUMENTS(message) ? [message] : [];
  });
}
