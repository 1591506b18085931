import type { Socket } from 'node:net';
import { cut } from '../../shared/client-connections.ts';
import { type Clock, every, systemClock } from '../../shared/timers.ts';

/** The engine holds 32 of a session to one port, and whatever it is asked for beyond them waits. */
const NEARLY_ALL = 30;
const LEAST_SILENCE_MS = 3000;
const CUT_EVERY_MS = 100;

/**
 * One page can hold all connections of its session by requests that its own site never answers. Where
 * hardly any is left, the one that has been silent longest makes room, again and again: the engine
 * gives the place to a page that somebody opens before any other request.
 */
export function silentConnections(clock: Clock = systemClock) {
  const watched = new Set<ReadonlySet<Socket>>();
  const heard = new WeakMap<Socket, { readonly bytes: number; readonly atMs: number }>();

  /** When anything last passed, as far as anybody has looked. */
  function lastHeard(client: Socket): number {
    const bytes = client.bytesRead + client.bytesWritten;
    const known = heard.get(client);
    if (known?.bytes === bytes) return known.atMs;
    heard.set(client, { bytes, atMs: clock.elapsed() });
    return clock.elapsed();
  }

  function cutSilent(open: ReadonlySet<Socket>) {
    const [longest] = [...open]
      .map(client => ({ client, atMs: lastHeard(client) }))
      .sort((a, b) => a.atMs - b.atMs);
    if (longest && clock.elapsed() - longest.atMs >= LEAST_SILENCE_MS) cut(longest.client);
  }

  return Object.freeze({
    /** Is told of those that are open whenever there is one more. */
    makeRoom(open: ReadonlySet<Socket>) {
      if (open.size < NEARLY_ALL || watched.has(open)) return;
      watched.add(open);
      const stop = every(clock, CUT_EVERY_MS, () => {
        if (open.size >= NEARLY_ALL) return cutSilent(open);
        watched.delete(open);
        stop();
      });
    },
  });
}
