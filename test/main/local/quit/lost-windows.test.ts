import { expect, it } from 'vitest';
import { createLostWindows } from '../../../../src/main/local/quit/lost-windows.ts';
import { createSettingsStores } from '../../../../src/main/page-gate/settings-stores.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

it.each([
  { runs: ['lost'], atRest: false },
  { runs: ['lost', 'lost'], atRest: true },
  { runs: ['lost', 'lost before it was opened'], atRest: true },
  { runs: ['lost', 'quit', 'lost'], atRest: false },
  { runs: ['lost', 'lost', 'never opened'], atRest: true },
  { runs: ['lost', 'lost', 'lost'], atRest: true },
  { runs: ['lost', 'lost', 'quit'], atRest: false },
])('after runs that ended as $runs the next begins at rest: $atRest', async ({ runs, atRest }) => {
  const folder = await temporaryFolder();
  const begin = () => {
    const stores = createSettingsStores({ folder, packaged: true, log: () => expect.fail() });
    return { ...createLostWindows(stores), written: stores.written };
  };
  for (const run of runs) {
    const { wereTooMany, count, written } = begin();
    if (run === 'lost' || run === 'quit') wereTooMany();
    if (run.startsWith('lost')) count();
    await written();
  }
  const { wereTooMany, written } = begin();
  // After a lock all comes back as it was.
  expect([wereTooMany(), wereTooMany()]).toEqual([atRest, false]);
  await written();
});
