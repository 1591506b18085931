import { listenerList } from '../../../shared/listeners.ts';

export type LockCause = 'lock' | 'stop';

/** How everything that waits learns that a lock, or the stop, began meanwhile. */
export interface LockGeneration {
  /** Rises with every lock and at the stop. */
  readonly current: number;
  /** Begins a lock: raises the generation, then tells the listeners before anything else happens. */
  raise(cause: LockCause): void;
  /** Answers whether a lock began since this call. */
  watch(): () => boolean;
  onStarted(listener: (cause: LockCause) => void): () => void;
  /** Marks the late steps of a lock: the cookies' removal and the backend's answer. */
  during<T>(lateSteps: Promise<T>): Promise<T>;
  /** No lock is under way any more. */
  over(): Promise<void>;
}

export function lockGeneration(): LockGeneration {
  const listeners = listenerList<[LockCause]>();
  const underWay = new Set<Promise<unknown>>();
  let current = 0;
  let telling = false;

  return Object.freeze({
    get current() {
      return current;
    },
    raise(cause: LockCause) {
      current += 1;
      // A listener may lock by itself; the others are being told of this very lock already.
      if (telling) return;
      telling = true;
      listeners.tell(cause);
      telling = false;
    },
    watch() {
      const seen = current;
      return () => current !== seen;
    },
    onStarted: listeners.add,
    async during<T>(lateSteps: Promise<T>) {
      underWay.add(lateSteps);
      try {
        return await lateSteps;
      } finally {
        underWay.delete(lateSteps);
      }
    },
    async over() {
      while (underWay.size > 0) await Promise.allSettled(underWay);
    },
  });
}
