/*
 * Plays short histories of program runs against the counter of lost windows and checks what the
 * next start is told. Each run builds new stores and a new counter over the same temporary folder,
 * so only what was written there passes from one run to the next.
 */
import { expect, it } from 'vitest';
import { createLostWindows } from '../../../../src/main/local/quit/lost-windows.ts';
import { createSettingsStores } from '../../../../src/main/page-gate/settings-stores.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/** `|` is an opening of the workspace, `.` a minute, and `x` the loss of all windows. */
it.each([
  { why: 'only one run lost its windows', runs: ['|x'], mustWait: false },
  { why: 'two runs lost them', runs: ['|x', '|x'], mustWait: true },
  { why: 'three runs lost them', runs: ['|x', '|x', '|x'], mustWait: true },
  { why: 'the user quit between two losses', runs: ['|x', '|', '|x'], mustWait: false },
  { why: 'the user quit after two losses', runs: ['|x', '|x', '|'], mustWait: false },
  { why: 'the workspace was not opened since', runs: ['|x', '|x', ''], mustWait: true },
  { why: 'the user logged out twice after a while', runs: ['|.x', '|.x'], mustWait: false },
  { why: 'the user logged out twice before opening', runs: ['x', 'x'], mustWait: false },
  { why: 'a later run lasted', runs: ['|x', '|.x', '|x'], mustWait: false },
  { why: 'windows were lost after an unlock', runs: ['|x', '||x'], mustWait: true },
  { why: 'the run had lasted before the unlock', runs: ['|x', '|.|x'], mustWait: false },
])('external pages wait for the user: $mustWait, because $why', async ({ runs, mustWait }) => {
  const folder = await temporaryFolder();
  // One clock serves all runs of a case and is not set back between them, so in `|x`, `|.x`, `|x`
  // the third run begins at 60000.
  let elapsed = 0;
  const begin = () => {
    // A log line from the stores fails the case.
    const stores = createSettingsStores({ folder, packaged: true, log: () => expect.fail() });
    const lostWindows = createLostWindows(stores, { elapsed: () => elapsed });
    return { ...lostWindows, written: stores.written };
  };
  for (const run of runs) {
    const { wereTooMany, count, written } = begin();
    for (const event of run) {
      if (event === '|') wereTooMany();
      else if (event === '.') elapsed += 60_000;
      else count();
    }
    // The next run reads the same folder, so the writes of this one must have ended.
    await written();
  }
  const { wereTooMany, written } = begin();
  // The second call is that after a lock, when all pages load without waiting for the user.
  expect([wereTooMany(), wereTooMany()]).toEqual([mustWait, false]);
  await written();
});
