import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { ROOT } from './run.mjs';

/**
 * Waits until no other run changes what is installed or built here. The turn lasts until the
 * answered end is called, and never longer than this process.
 */
export async function takeTurn() {
  // Other systems lack the program for it.
  if (process.platform !== 'linux') return () => {};
  const lock = [join(ROOT, 'package.json'), 'sh', '-c', 'echo; exec cat'];
  const holder = spawn('flock', lock, { stdio: ['pipe', 'pipe', 'inherit'] });
  await once(holder.stdout, 'data');
  return () => holder.stdin.end();
}
