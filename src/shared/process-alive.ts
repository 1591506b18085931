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
