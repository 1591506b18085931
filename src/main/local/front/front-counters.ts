import { type Log, safely } from '../../../shared/guarded.ts';
import { whole } from '../../../shared/strict-read.ts';
import { type Clock, every, systemClock } from '../../../shared/timers.ts';
import type { GateRefusal } from './front-gate.ts';

export type FrontCounters = ReturnType<typeof frontCounters>;

type FrontEvent =
  | ('tls-refused' | 'client-error' | 'let-go' | 'idle-let-go' | 'unproven-let-go')
  | `refused:${GateRefusal | 'locked'}`
  | `${'unavailable' | 'failed'}:${string}`;

export function frontCounters() {
  const counts = new Map<string, number>();
  return Object.freeze({
    /** Something happened; its name holds no address, no header and no target. */
    tell: (event: FrontEvent) => void counts.set(event, (counts.get(event) ?? 0) + 1),
    /** A copy; each event counts since the front was made. */
    read: () => Object.fromEntries(counts),
  });
}

const WORD = '[a-z][a-z0-9-]{0,30}';
const KEY = new RegExp(`^${WORD}(?::${WORD})?$`);
const MOST_COUNTERS = 40;
const isCounted = whole(1);

/** One log line of what the front refused and served, or null when there is nothing to tell. */
export function frontCountersLine(
  counters: Readonly<Record<string, number>>,
  at: 'running' | 'stop',
): string | null {
  const pairs = Object.keys(counters)
    .sort()
    .filter(name => KEY.test(name) && isCounted(counters[name]))
    .slice(0, MOST_COUNTERS)
    .map(name => `${name}=${counters[name]}`);
  if (pairs.length === 0) return null;
  return `front counters${at === 'stop' ? ' at the stop' : ''}: ${pairs.join(' ')}`;
}

export function logFrontCounters(
  front: { counters(): Readonly<Record<string, number>> },
  log: Log,
  { everyMs = 900_000, clock = systemClock }: { everyMs?: number; clock?: Clock } = {},
) {
  let last: string | null = null;
  let open = true;
  const read = (at: 'running' | 'stop') =>
    safely(() => frontCountersLine(front.counters(), at), null);
  const tell = (line: string) => safely(() => log(line), undefined);
  const cancel = every(clock, Math.max(1000, everyMs), () => {
    const line = read('running');
    if (line === null || line === last) return;
    last = line;
    tell(line);
  });
  return Object.freeze({
    /** The last line, once. */
    final() {
      if (!open) return;
      open = false;
      cancel();
      const line = read('stop');
      if (line !== null) tell(line);
    },
  });
}
