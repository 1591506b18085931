import { expect, test, vi } from 'vitest';
import { takeInstanceLock } from '../../src/platform/instance-lock.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

/** What such disks were seen to answer to every lock. */
const answer = vi.hoisted(() => ({ code: '' }));
// Vitest moves this call above the imports, so the class may use only what `vi.hoisted` made
// before it.
vi.mock('better-sqlite3-multiple-ciphers', () => ({
  default: class {
    close() {}
    pragma() {
      throw Object.assign(new Error(), answer);
    }
  },
}));

test.each(['SQLITE_BUSY', 'SQLITE_IOERR_LOCK'])(
  'no other program is made out where a disk locks nothing: %s',
  async code => {
    answer.code = code;
    const start = takeInstanceLock(await temporaryFolder(), [], () => {});
    await expect(start).rejects.toMatchObject({ code: 'LOCAL_DISK_WITHOUT_LOCKS' });
  },
);
