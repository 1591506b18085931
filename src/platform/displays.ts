import { emitter, heard } from './events.ts';
import type { Host } from './host.ts';
import type { Bounds, DisplayFacts } from './protocol/records.ts';

export type Display = DisplayFacts;

export type Displays = ReturnType<typeof createDisplays>;

/** What holds until the host has told of the true ones. */
const NONE: Display = Object.freeze({
  id: 0,
  label: '',
  bounds: Object.freeze({ x: 0, y: 0, width: 0, height: 0 }),
  workArea: Object.freeze({ x: 0, y: 0, width: 0, height: 0 }),
  scaleFactor: 1,
  primary: true,
});

export function createDisplays(host: Host) {
  const events = emitter<{ changed: readonly [] }>();
  let all: readonly Display[] = [];

  function changed({ displays }: { readonly displays: readonly Display[] }) {
    all = Object.freeze([...displays]);
    events.tell('changed');
  }
  host.on('ready', changed);
  host.on('displays.changed', changed);

  return Object.freeze({
    ...heard(events),
    /** In the system's order. */
    all: () => all,
    primary: () => all.find(({ primary }) => primary) ?? all[0] ?? NONE,
    /** The one that holds the largest part of it, else the nearest. */
    matching(bounds: Bounds) {
      const ranked = all
        .map(display => ({ display, shared: overlap(display.bounds, bounds) }))
        .sort((a, b) => b.shared - a.shared);
      return ranked[0]?.display ?? NONE;
    },
  });
}

/** The shared area; below 0 the further apart the two are. */
export function overlap(a: Bounds, b: Bounds): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return width > 0 && height > 0 ? width * height : Math.min(width, 0) + Math.min(height, 0);
}
