import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

export const ROOT = fileURLToPath(new URL('..', import.meta.url));

/** What `spawn` needs for a program that ends with this one, even when this one is killed. */
export function bound(command, ...args) {
  return ['setpriv', ['--pdeathsig', 'TERM', command, ...args]];
}

/** Runs a command in the project's folder and ends this run when it fails. */
export function run(command, ...args) {
  // On Windows npm is a script, which only a shell starts.
  const shell = process.platform === 'win32' && command === 'npm';
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', cwd: ROOT, shell });
  if (error) console.error(error.message);
  if (status !== 0) process.exit(status ?? 1);
}
