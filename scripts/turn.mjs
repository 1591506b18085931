import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, openSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from './run.mjs';

/**
 * Waits until no other run changes what is installed or built here. The turn lasts until the
 * answered end is called, and never longer than this process.
 */
export async function takeTurn() {
  // Other systems lack the program for it.
  if (process.platform !== 'linux') return () => {};
  const lock = join(ROOT, '.turn');
  // Whoever else could read it could hold it too.
  closeSync(openSync(lock, 'a', 0o600));
  const holder = spawn('flock', [lock, 'sh', '-c', 'echo; exec cat'], {
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  const long = setTimeout(() => console.log('Waiting: another run installs or builds here.'), 1000);
  await once(holder.stdout, 'data');
  clearTimeout(long);
  return () => holder.stdin.end();
}
