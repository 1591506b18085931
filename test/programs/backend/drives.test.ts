/*
 * Checks how picked drive files are counted per account, kept across restarts and forgotten again.
 * A scripted connection answers each pick with whatever the shared person object holds, while a
 * real file store in a temporary folder does the keeping. Tests change person or disk first, then
 * pick, then read the counts.
 */
import { expect, test } from 'vitest';
import { driveAsks } from '../../../programs/backend/connections/drives.ts';
import type { ConnectedAccount } from '../../../programs/backend/connections/held-connection.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const accountOf = (accountId: string) => ({ provider: 'google', accountId }) as ConnectedAccount;
const NOA = accountOf('noa');

/** The drives of a workspace whose person picks these files next, as this account. */
async function drives() {
  const files = fileStore(await temporaryFolder(), new Uint8Array(32).fill(1));
  const disk = { isFull: false };
  const person = {
    account: NOA,
    pickedFileIds: [] as string[],
    pickedFileIdsOverLimit: undefined as number | undefined,
  };
  // Each call makes new asks over the same store, so after a restart whatever is still known must
  // have come from the files.
  const started = () =>
    driveAsks(
      {
        async ask(op) {
          return {
            id: 1,
            ok: true,
            accounts: [],
            ...(op === 'pick' && person),
          } as never;
        },
      },
      {
        open: files.open,
        write: (...given) => {
          // Throws before anything reaches the store, so a failed write leaves the kept picks as
          // they were.
          if (disk.isFull) throw new Error('The disk is full.');
          return files.write(...given);
        },
      },
    );
  let asks = started();
  return {
    disk,
    person,
    pick(pickedFileIds: string[], account = NOA) {
      Object.assign(person, { pickedFileIds, account });
      return asks.connect('google', 'connect-id');
    },
    details: () => asks.detailsOf?.(NOA),
    count: (account = NOA) => asks.detailsOf?.(account).pickedFiles,
    disconnect: () => asks.disconnect(NOA, true),
    async restart() {
      asks = started();
      // The counts are read without waiting, so the restarted asks get this awaited request first.
      await asks.list();
    },
  };
}

test('picked files add up, and are known again after a restart', async () => {
  const { pick, count, restart } = await drives();
  await pick(['file-number-1', 'file-number-2']);
  // file-number-2 is picked twice but counts once: 2 + 2 - 1 = 3.
  await pick(['file-number-2', 'file-number-3']);
  expect(count()).toBe(3);
  await restart();
  expect(count()).toBe(3);
});

test('a pick tells how many files it had no room for, until the next one', async () => {
  const { pick, details, person } = await drives();
  person.pickedFileIdsOverLimit = 50;
  await pick(['file-number-1']);
  expect(details()).toEqual({ pickedFiles: 1, leftOutFiles: 50 });
  // The next pick reports no overflow, so the number left out falls back to 0 while the picked
  // files go on adding up.
  person.pickedFileIdsOverLimit = undefined;
  await pick(['file-number-2']);
  expect(details()).toEqual({ pickedFiles: 2, leftOutFiles: 0 });
});

test('they are forgotten with their account', async () => {
  const { pick, count, disconnect } = await drives();
  await pick(['file-number-1']);
  await disconnect();
  expect(count()).toBe(0);
  await pick(['file-number-1']);
  await pick(['file-number-2'], accountOf('omar'));
  // The first account had one file again, but connecting as another account drops it: 0 for the
  // first, 1 for the second.
  expect([count(), count(accountOf('omar'))]).toEqual([0, 1]);
});

test('a pick that cannot be kept is not told as done', async () => {
  const { pick, count, disk } = await drives();
  disk.isFull = true;
  expect(await pick(['file-number-1'])).toMatchObject({ ok: false, code: 'LOCAL_FILES_FAILED' });
  // The count must not run ahead of the disk: what couldn't be written isn't counted in memory
  // either.
  expect(count()).toBe(0);
});
