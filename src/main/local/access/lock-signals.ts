/*
 * Turns platform presence into lock signals whose idle reading is a finite number of seconds, zero
 * or more.
 */
import type { Presence } from '../../../platform/presence.ts';
import { safely } from '../../../shared/guarded.ts';
import type { LockSignals } from './access-ports.ts';

export function lockSignalsFrom(presence: Pick<Presence, 'on' | 'idleSeconds'>): LockSignals {
  return Object.freeze({
    onSuspend: (listener: () => void) => presence.on('suspend', listener),
    onLockScreen: (listener: () => void) => presence.on('lock-screen', listener),
    idleSeconds() {
      const seconds = safely(() => presence.idleSeconds(), 0);
      // NaN, infinity and -5 all become 0, which reads as no idle time.
      return Number.isFinite(seconds) && seconds >= 0 ? seconds : 0;
    },
  });
}
