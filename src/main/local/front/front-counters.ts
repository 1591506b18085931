import { safely } from '../../../shared/guarded.ts';
import type { GateRefusal } from './front-gate.ts';

/** What happened, without an address, a header or a target. */
export type FrontEvent =
  | { readonly kind: 'tls-refused' }
  | { readonly kind: 'connection-let-go'; readonly idle: boolean }
  | { readonly kind: 'client-error' }
  | { readonly kind: 'unproven-let-go' }
  | { readonly kind: 'refused'; readonly reason: GateRefusal; readonly upgrade: boolean }
  | { readonly kind: 'locked'; readonly upgrade: boolean }
  | { readonly kind: 'upstream-unavailable'; readonly upstream: string }
  | { readonly kind: 'upstream-failed'; readonly upstream: string };

export interface FrontCounters {
  tell(event: FrontEvent): void;
  /** A copy; each key counts since the front was made. */
  read(): Readonly<Record<string, number>>;
}

export function frontCounters(onEvent: (event: FrontEvent) => void = () => {}): FrontCounters {
  const counts = new Map<string, number>();
  return Object.freeze({
    tell(event: FrontEvent) {
      const key = counterKey(event);
      counts.set(key, (counts.get(key) ?? 0) + 1);
      safely(() => onEvent(event), undefined);
    },
    read: () => Object.fromEntries(counts),
  });
}

function counterKey(event: FrontEvent): string {
  switch (event.kind) {
    case 'connection-let-go':
      return event.idle ? 'idle-let-go' : 'let-go';
    case 'refused':
      return `refused:${event.reason}`;
    case 'locked':
      return 'refused:locked';
    case 'upstream-unavailable':
      return `unavailable:${event.upstream}`;
    case 'upstream-failed':
      return `failed:${event.upstream}`;
    default:
      return event.kind;
  }
}
