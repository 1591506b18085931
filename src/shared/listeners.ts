import { once } from './queues.ts';

export type ListenerList<Values extends readonly unknown[]> = ReturnType<
  typeof listenerList<Values>
>;

export function listenerList<Values extends readonly unknown[] = []>(
  onThrow: (error: unknown) => void = () => {},
) {
  const listeners = new Set<{ readonly hear: (...values: Values) => void }>();
  return Object.freeze({
    /** Answers the removal; the same function may be added more than once. */
    add(hear: (...values: Values) => void) {
      const entry = { hear };
      listeners.add(entry);
      return once(() => listeners.delete(entry));
    },
    /** Tells all who stand there now, in the order added; one that throws changes nothing. */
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
