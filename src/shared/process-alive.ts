import { uptime } from 'node:os';
import { codeOf } from './coded-error.ts';

/** Also true of a process that belongs to somebody else. */
export function processAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return codeOf(error, '') === 'EPERM';
  }
}

/** For the names of what this process leaves where others leave theirs. */
export const runName = () => `${process.pid}-${Math.floor(uptime())}`;

/**
 * Whether another process may still need what bears its name. A new start of the computer deals the
 * numbers anew; dates tell nothing of it, since the person may have set the clock.
 */
export function isOtherRunAlive(name: string): boolean {
  const [pid = 0, upAtFirst = 0] = name.split('-').map(Number);
  return pid !== process.pid && uptime() >= upAtFirst && processAlive(pid);
}
