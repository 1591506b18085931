import { isHeldElsewhere } from '../../../shared/atomic-file.ts';
import { type Clock, wait } from '../../../shared/timers.ts';
import { SAVE_TO_COMPUTER_RENAME_RETRY_DELAYS_MS } from './temporary-files.ts';

/** Tries again while another program holds the fresh file, as scanners do on Windows. */
export async function whileHeld(
  { platform, clock }: { readonly platform: NodeJS.Platform; readonly clock: Clock },
  run: () => Promise<void>,
): Promise<void> {
  for (const delay of platform === 'win32' ? SAVE_TO_COMPUTER_RENAME_RETRY_DELAYS_MS : []) {
    try {
      return await run();
    } catch (error) {
      if (!isHeldElsewhere(error)) throw error;
    }
    await wait(clock, delay);
  }
  return run();
}
