import { connect, type Socket } from 'node:net';
import type { Clock } from '../../shared/timers.ts';

export interface Patience {
  readonly clock: Clock;
  readonly signal?: AbortSignal | undefined;
}

/** How long an address may be silent before the next one is tried beside it. */
const SILENT_MS = 250;
/** A hostile name may have thousands, each of which would be waited for. */
const MOST_TRIED = 8;

/**
 * Connects to whichever address answers first, each tried once the one before has failed or been
 * silent for a moment. The runtime's own way drops a slow one when it turns to the next.
 */
export function connectToFirst(
  addresses: readonly string[],
  port: number,
  { clock, signal }: Patience,
): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const left = addresses.slice(0, MOST_TRIED);
    const trying = new Set<Socket>();
    let cancelNext = () => {};

    function tryNext() {
      cancelNext();
      const host = left.shift();
      if (host === undefined) {
        if (trying.size === 0) giveUp();
        return;
      }
      const socket = connect({ host, port, noDelay: true });
      trying.add(socket);
      // It stays for the socket's whole life: a failure is always followed by the close.
      socket.on('error', () => trying.delete(socket) && tryNext());
      socket.once('connect', () => {
        trying.delete(socket);
        stop();
        resolve(socket);
      });
      cancelNext = clock.after(SILENT_MS, tryNext);
    }
    function stop() {
      cancelNext();
      signal?.removeEventListener('abort', giveUp);
      for (const socket of trying) socket.destroy();
      trying.clear();
    }
    function giveUp() {
      stop();
      reject(new Error('No address answered.'));
    }

    signal?.addEventListener('abort', giveUp);
    if (signal?.aborted) giveUp();
    else tryNext();
  });
}
