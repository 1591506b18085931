import type { Socket } from 'node:net';
import { cut } from '../../shared/client-connections.ts';
import { type Clock, every, systemClock } from '../../shared/timers.ts';

/** The engine holds 32 of a session to one port, and whatever it is asked for beyond them waits. */
const NEARLY_ALL = 30;
const LEAST_SILENCE_MS = 3000;
const CUT_EVERY_MS = 100;
/** After so many cuts in a row the next need be silent but half as long, and two may go at once. */
const PATIENCE = 30;

/**
 * One page can hold all connections of its session by requests that its own site never answers. Where
 * hardly any is left, those that have been silent longest make room, again and again. A page that
 * somebody opens waits in one line with thousands of the other's styles and frames, so the longer that
 * goes on, the sooner the next must go.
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

  /** Answers how many. */
  function cutSilent(open: ReadonlySet<Socket>, haste: number): number {
    const silent = [...open]
      .map(client => ({ client, silentMs: clock.elapsed() - lastHeard(client) }))
      .filter(({ silentMs }) => silentMs >= LEAST_SILENCE_MS / haste)
      .sort((a, b) => b.silentMs - a.silentMs)
      .slice(0, haste);
    for (const { client } of silent) cut(client);
    return silent.length;
  }

  return Object.freeze({
    /** Is told of those that are open whenever there is one more. */
    makeRoom(open: ReadonlySet<Socket>) {
      if (open.size < NEARLY_ALL || watched.has(open)) return;
      watched.add(open);
      let cuts = 0;
      const stop = every(clock, CUT_EVERY_MS, () => {
        if (open.size >= NEARLY_ALL) {
          cuts += cutSilent(open, 1 + cuts / PATIENCE);
          return;
        }
        watched.delete(open);
        stop();
      });
    },
  });
}
