import { safely } from '../../../shared/guarded.ts';
import { within } from '../../../shared/timers.ts';
import { type AccessCore, refuse } from './access-core.ts';

type Locked = ReturnType<typeof refuse>;

/**
 * Neither the person's browser nor the account service need ever answer, and the next PIN waits for
 * its turn behind whoever asks them: so a lock ends the wait, and so does a cover.
 */
export interface AccountWaits {
  /** The work itself goes on; `late` undoes or keeps what comes of it after a lock. */
  unlessLocked<T>(work: Promise<T>, late?: (value: T) => unknown): Promise<T | Locked>;
  /** The same for work that may open the browser. */
  inBrowser<T>(work: Promise<T>, late?: (value: T) => unknown): Promise<T | Locked>;
  /** For whoever comes next, no browser's sign-in opens or stays open either. */
  end(): void;
}

export function accountWaits({ options: { account } }: AccessCore): AccountWaits {
  let browsers = 0;
  let lock = new AbortController();

  async function unlessLocked<T>(work: Promise<T>, late: (value: T) => unknown = () => {}) {
    const ended = await within(work, Number.POSITIVE_INFINITY, { signal: lock.signal });
    if (ended.end === 'done') return ended.value;
    void work.then(late).catch(() => {});
    return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
  }

  return Object.freeze<AccountWaits>({
    unlessLocked,
    async inBrowser(work, late) {
      browsers += 1;
      try {
        return await unlessLocked(work, late);
      } finally {
        browsers -= 1;
      }
    },
    end() {
      if (browsers > 0) safely(() => account.cancelSignIn(), undefined);
      const begun = lock;
      lock = new AbortController();
      begun.abort();
    },
  });
}
