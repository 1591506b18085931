import { networkInterfaces } from 'node:os';
import { once } from '../shared/queues.ts';
import type { Clock } from '../shared/timers.ts';
import { emitter, heard } from './events.ts';
import type { Host } from './host.ts';
import type { HostEvents } from './protocol/events.ts';

export type Presence = ReturnType<typeof createPresence>;

export type PresenceEvents = Readonly<Record<HostEvents['presence.power']['what'], readonly []>>;

export function createPresence(host: Host, clock: Clock) {
  const events = emitter<PresenceEvents>();
  const awake = new Set<{ readonly what: 'computer' | 'display' }>();
  let lastInputAt: number | null = null;
  let isOnBattery = false;

  host.on('presence.input', ({ idleSeconds }) => {
    lastInputAt = clock.elapsed() - idleSeconds * 1000;
  });
  host.on('presence.power', ({ what }) => {
    if (what === 'on-battery' || what === 'on-mains') isOnBattery = what === 'on-battery';
    events.tell(what);
  });

  function tellAwake() {
    const kinds = [...awake].map(({ what }) => what);
    const what = kinds.includes('display') ? 'display' : (kinds[0] ?? null);
    host.tell('presence.keep-awake', { what });
  }

  return Object.freeze({
    ...heard(events),
    /** Seconds since the last input anywhere on the computer; throws where that cannot be told. */
    idleSeconds() {
      if (lastInputAt === null) throw new Error('This computer does not tell of its last input.');
      return Math.floor((clock.elapsed() - lastInputAt) / 1000);
    },
    /** Whether it can be told; known once the application is ready. */
    tellsIdleTime: () => lastInputAt !== null,
    isOnline: () =>
      Object.values(networkInterfaces()).some(addresses =>
        addresses?.some(({ internal }) => !internal),
      ),
    isOnBattery: () => isOnBattery,
    /** Keeps the computer, or its display too, awake until the answered release is called. */
    keepAwake(what: 'computer' | 'display') {
      const entry = { what };
      awake.add(entry);
      tellAwake();
      return once(() => {
        awake.delete(entry);
        tellAwake();
      });
    },
  });
}
