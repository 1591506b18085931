import { open } from 'node:fs/promises';
import { codeOf } from '../../../../shared/coded-error.ts';
import { leftOf, spanFrom } from '../../../../shared/spans.ts';
import { systemClock, wait } from '../../../../shared/timers.ts';
import { downloadPath } from '../fetching/downloads-folder.ts';
import { readServiceState } from '../service/service-state.ts';
import type { InstallAtStartOptions } from './install-at-start.ts';
import { INSTALLING_SEEN_MS } from './install-gate.ts';

/**
 * The person may open the program again before its installer has ended: one that runs would keep its
 * files from being replaced, and start a second installer. True: this process must end.
 */
export async function makeWayForInstaller({
  folder,
  installed,
  hidden,
  tell,
  showInstalling,
  clock = systemClock,
  log,
}: Omit<InstallAtStartOptions, 'busy' | 'checkSignature' | 'startInstaller'>): Promise<boolean> {
  const state = await readServiceState(folder);
  // The new version itself is started by its installer, which ends then.
  if (!state?.pending || state.version !== installed.text) return false;
  if (state.attempts?.version !== state.pending.version) return false;
  // One that hangs must not keep the person out of their workspace, whatever became of the clock.
  const { lastAtMs } = state.attempts;
  if (leftOf(spanFrom(lastAtMs, LONGEST_INSTALL_MS), clock.now()) === 0) return false;
  if (!(await isRunning(downloadPath(folder, state.pending.file)))) return false;
  log('update: at the start the installer was still at work');
  void tell({ kind: 'installing-at-quit' });
  if (!hidden) showInstalling();
  await wait(clock, INSTALLING_SEEN_MS);
  return true;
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
