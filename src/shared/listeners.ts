import { once } from './queues.ts';

export interface ListenerList<Values extends readonly unknown[]> {
  /** Answers the removal; the same function may be added more than once. */
  add(listener: (...values: Values) => void): () => void;
  /** Tells all who stand there now, in the order added; one that throws changes nothing. */
  tell(...values: Values): void;
  clear(): void;
  readonly size: number;
}

export function listenerList<Values extends readonly unknown[] = []>(
  onThrow: (error: unknown) => void = () => {},
): ListenerList<Values> {
  const listeners = new Set<{ readonly hear: (...values: Values) => void }>();
  return Object.freeze({
    add(hear: (...values: Values) => void) {
      const entry = { hear };
      listeners.add(entry);
      return once(() => listeners.delete(entry));
    },
    tell(...values: Values) {
      for (const { hear } of [...listeners]) {
        try {
          hear(...values);
        } catch (error) {
          onThrow(error);
        }
      }
    },
    clear: () => listeners.clear(),
    get size() {
      return listeners.size;
    },
  });
}
