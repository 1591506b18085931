import { promises } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';

/**
 * Kills this process before its change of the disk with the given number; 0 lets it live. Answers
 * how many there were so far.
 */
export function dieBefore(number: number): () => number {
  let changes = 0;
  for (const name of CHANGES) {
    const change = promises[name] as (...values: unknown[]) => unknown;
    Object.assign(promises, {
      [name](...values: unknown[]) {
        changes += 1;
        if (changes === number) process.kill(process.pid, 'SIGKILL');
        return change(...values);
      },
    });
  }
  syncBuiltinESMExports();
  return () => changes;
}

const CHANGES = [
  'open',
  'writeFile',
  'mkdir',
  'link',
  'rename',
  'rm',
  'unlink',
  'rmdir',
  'copyFile',
] as const;
