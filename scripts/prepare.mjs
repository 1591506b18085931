import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';

/** Runs a command in the project's folder and ends this run when it fails. */
export function run(command, ...args) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', cwd: ROOT });
  if (error) console.error(error.message);
  if (status !== 0) process.exit(status ?? 1);
}

export const ROOT = new URL('..', import.meta.url).pathname;

/** Installs the packages of the lock file where they are missing or older than it. */
export function installPackages() {
  const installed = `${ROOT}node_modules/.package-lock.json`;
  const current =
    existsSync(installed) &&
    statSync(installed).mtimeMs >= statSync(`${ROOT}package-lock.json`).mtimeMs;
  if (!current) run('npm', 'ci', '--no-audit', '--no-fund');
}
