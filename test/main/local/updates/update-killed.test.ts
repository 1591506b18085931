/*
 * Kills helper programs at chosen changes to their folder and checks what the next run makes of
 * the remains. A run without a number goes to its end and reports its count of changes; that count
 * then sets the points at which later runs, each in a fresh folder, are killed.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { readUpdateState } from '../../../../src/main/local/updates/checking/update-state.ts';
import { verifyUpdateFile } from '../../../../src/main/local/updates/fetching/downloads-folder.ts';
import {
  freshServiceState,
  readServiceState,
  withState,
  writeServiceState,
} from '../../../../src/main/local/updates/service/service-state.ts';
import { killable } from '../../../support/killable.ts';
import { KILLS } from '../../../support/kills.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { INSTALLER_FILE } from './following-computer.ts';
import { refusalIn } from './refusal.ts';
import { waitingInstaller } from './waiting-installer.ts';

const programOf = (name: string) => killable(join(import.meta.dirname, `${name}.ts`));

it('leaves a whole update or none, wherever it is killed, and takes it the next time', async () => {
  const run = await programOf('updating-computer');
  const { changes } = await run(await temporaryFolder());
  for (let round = 1; round <= KILLS; round += 1) {
    const folder = await temporaryFolder();
    // Rounding up spreads the kills over the whole run without a kill at 0. With 10 changes and 4
    // rounds they would fall at 3, 5, 8 and 10.
    expect(await run(folder, Math.ceil((changes * round) / KILLS))).toBeNull();
    const update = verifyUpdateFile(join(folder, 'kelvora-1.1.0.exe'), INSTALLER_FILE);
    expect(await update.catch(refusalIn)).toBe('FILE_SIZE_MISMATCH missing');
    expect(await readUpdateState(folder)).toMatchObject({ reset: false });
    expect(await run(folder)).toMatchObject({ outcome: 'taken' });
  }
});

it.each([
  { file: 'as it was checked', outcome: true, starts: '--updated --force-run;' },
  { file: 'changed', outcome: false, starts: '' },
])('starts after a kill during an install, and runs a file only $file', async expected => {
  const run = await programOf('installing-computer');
  // Prepares a folder in which an earlier run left a checked installer waiting. The changed file
  // keeps its size, so only its content can give it away.
  async function earlierRun() {
    const { folder, file, path, starts } = await waitingInstaller();
    const pending = { version: '1.1.0', file, validUntilMs: 1e15, readyAtMs: 0, notes: null };
    await writeServiceState(folder, withState(freshServiceState('1.0.0', 0), { pending }));
    if (!expected.outcome) await writeFile(path, Buffer.alloc(file.size));
    return { folder, starts };
  }
  const { changes } = await run((await earlierRun()).folder);
  // Makes sure that the loop below has at least three places to kill at.
  expect(changes).toBeGreaterThan(2);
  for (let change = 1; change <= changes; change += 1) {
    const { folder, starts } = await earlierRun();
    // A killed run yields null and must not have started the installer.
    expect([await run(folder, change), starts()]).toEqual([null, '']);
    expect(await run(folder)).toMatchObject({ outcome: expected.outcome });
    await expect.poll(starts).toBe(expected.starts);
    const { attempts } = (await readServiceState(folder)) ?? {};
    // An attempt is on record where the file was run, and none where it was refused.
    expect(attempts === null).toBe(!expected.outcome);
  }
});
