import { safely } from '../../../shared/guarded.ts';
import { listenerList } from '../../../shared/listeners.ts';
import { within } from '../../../shared/timers.ts';
import { type AccessCore, refuse } from './access-core.ts';

type Locked = ReturnType<typeof refuse>;

export type AccountWaits = ReturnType<typeof accountWaits>;

/**
 * Neither the person's browser nor the account service need ever answer, and the next PIN waits for
 * its turn behind whoever asks them: so a lock ends the wait, and so does a cover.
 */
export function accountWaits({ options: { account } }: AccessCore) {
  const ends = listenerList();
  let browsers = 0;
  let lock = new AbortController();
  /** Ends when nothing is left of what a lock overtook in the browser. */
  let undone: Promise<unknown> = Promise.resolve();

  const unlessAborted = <T>(work: Promise<T>) =>
    within(work, Number.POSITIVE_INFINITY, { signal: lock.signal });

  return Object.freeze({
    /** The work itself goes on. */
    async unlessLocked<T>(work: Promise<T>): Promise<T | Locked> {
      const ended = await unlessAborted(work);
      return ended.end === 'done' ? ended.value : refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
    },
    /**
     * The same for work that may open the browser. `late` undoes or keeps what comes of it after a
     * lock; until then no other such work begins.
     */
    async inBrowser<T>(
      begin: () => Promise<T>,
      late: (value: T) => unknown = () => {},
    ): Promise<T | Locked> {
      const { signal } = lock;
      browsers += 1;
      try {
        // A sign-out that came later would cancel this sign-in, or end it.
        await unlessAborted(undone);
        if (signal.aborted) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
        const work = begin();
        const ended = await unlessAborted(work);
        if (ended.end === 'done') return ended.value;
        undone = work.then(late).catch(() => {});
        return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
      } finally {
        browsers -= 1;
      }
    },
    onEnded: ends.add,
    /** For whoever comes next, no browser's sign-in opens or stays open either. */
    end() {
      if (browsers > 0) safely(() => account.cancelSignIn(), undefined);
      const begun = lock;
      lock = new AbortController();
      begun.abort();
      ends.tell();
    },
  });
}
