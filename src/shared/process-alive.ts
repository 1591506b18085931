import { lstatSync } from 'node:fs';
import { uptime } from 'node:os';
import { codeOf } from './coded-error.ts';
import { safely } from './guarded.ts';

/** Also true of a process that belongs to somebody else. */
export function processAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return codeOf(error, '') === 'EPERM';
  }
}

/** Whether the process that made this may still need it: a new start of the computer deals the numbers anew. */
export function makerAlive(pid: number, path: string): boolean {
  const startedAt = Date.now() - uptime() * 1000;
  return processAlive(pid) && safely(() => lstatSync(path).mtimeMs, 0) >= startedAt;
}
