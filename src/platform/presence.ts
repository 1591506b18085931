import type { Heard } from './events.ts';

export interface Presence extends Heard<PresenceEvents> {
  /** Seconds since the last input anywhere on the computer; throws where that cannot be told. */
  idleSeconds(): number;
  isOnline(): boolean;
  isOnBattery(): boolean;
  /** Keeps the computer, or its display too, awake until the answered release is called. */
  keepAwake(what: 'computer' | 'display'): () => void;
}

export interface PresenceEvents {
  suspend: readonly [];
  resume: readonly [];
  'lock-screen': readonly [];
  'unlock-screen': readonly [];
  /** The person's session ends: log-out, restart or shutdown. */
  shutdown: readonly [];
  'on-battery': readonly [];
  'on-mains': readonly [];
}
