import type { Heard } from './events.ts';
import type { Bounds, DisplayFacts } from './protocol.ts';

export type Display = DisplayFacts;

export interface Displays extends Heard<{ changed: readonly [] }> {
  /** In the system's order. */
  all(): readonly Display[];
  primary(): Display;
  /** The one that holds the largest part of it, else the nearest. */
  matching(bounds: Bounds): Display;
}
