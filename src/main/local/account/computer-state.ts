import type { Presence } from '../../../platform/presence.ts';
import { safely } from '../../../shared/guarded.ts';
import type { NetworkState, PowerEvents } from '../parts/part.ts';

/** A computer that cannot tell counts as online: the request itself will show. */
export function networkStateFrom(presence: Pick<Presence, 'isOnline'>): NetworkState {
  return Object.freeze({ isOnline: () => safely(() => presence.isOnline(), true) });
}

export function powerEventsFrom(presence: Pick<Presence, 'on'>): PowerEvents {
  return Object.freeze({
    onSuspend: (listener: () => void) => presence.on('suspend', listener),
    onResume: (listener: () => void) => presence.on('resume', listener),
  });
}
