import { url } from 'node:inspector';
import { BUILD_VALUES } from './build-values.ts';
import { systemClock } from './timers.ts';

/** One that was called just before comes in some moments later. */
const LOOK_AGAIN_MS = 100;

/**
 * A debugger reads every key that its program holds: an installed program ends beside one, and lets
 * none in later. It ends too where Node prints what its programs tell each other.
 */
export function refuseDebugger(): void {
  if (!BUILD_VALUES.packaged) return;
  // Unheard, this signal would open the door to one. Windows has another, which stays open.
  process.on('SIGUSR1', () => {});
  endIfOverheard();
  systemClock.after(LOOK_AGAIN_MS, endIfOverheard);
}

function endIfOverheard() {
  const { NODE_DEBUG } = process.env;
  if (NODE_DEBUG) console.error('The program ends: it would print secrets, as NODE_DEBUG is set.');
  if (NODE_DEBUG || url() !== undefined) process.exit(1);
}
