import { open } from 'node:fs/promises';
import { codeOf } from '../../../../shared/coded-error.ts';
import type { InstallAttempts } from '../service-state.ts';

/**
 * Whether the installer that was started last still runs: a second one beside it, or the program
 * whose files it replaces, would spoil its work.
 */
export async function isInstallerAtWork(
  path: string,
  attempts: InstallAttempts | null,
  now: number,
): Promise<boolean> {
  // One that hangs must not keep the person out of their workspace.
  if (!attempts || now - attempts.lastAtMs >= LONGEST_INSTALL_MS) return false;
  return isRunning(path);
}

const LONGEST_INSTALL_MS = 600_000;

/** No system lets anybody write to a program that runs. */
async function isRunning(program: string): Promise<boolean> {
  try {
    await (await open(program, 'r+')).close();
    return false;
  } catch (error) {
    return RUNNING.includes(codeOf(error, null));
  }
}

/** As Windows says it, and as others do. */
const RUNNING: readonly (string | null)[] = ['EBUSY', 'ETXTBSY'];
