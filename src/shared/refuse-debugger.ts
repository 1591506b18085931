import { url } from 'node:inspector';
import { BUILD_VALUES } from './build-values.ts';

/**
 * A debugger reads every key that its program holds: an installed program ends beside one, and lets
 * none in later.
 */
export function refuseDebugger(): void {
  if (!BUILD_VALUES.packaged) return;
  if (url() !== undefined) process.exit(1);
  // Unheard, this signal would open the door to one. Windows has another, which stays open.
  process.on('SIGUSR1', () => {});
}
