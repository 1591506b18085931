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

/** Looks now, and at every change. */
export function until(
  isSo: () => boolean,
  changes: readonly ((listener: () => void) => () => void)[],
): Promise<void> {
  return new Promise(resolve => {
    const removals = changes.map(onChange => onChange(look));
    function look() {
      if (!isSo()) return;
      for (const remove of removals) remove();
      resolve();
    }
    look();
  });
}
