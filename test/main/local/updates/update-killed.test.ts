import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { build } from 'esbuild';
import { expect, it } from 'vitest';
import { readUpdateState } from '../../../../src/main/local/updates/feed/update-state.ts';
import { verifyUpdateFile } from '../../../../src/main/local/updates/fetching/update-file.ts';
import { KILLS } from '../../../support/kills.ts';
import { SHIPPED } from '../../../support/shipped.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { INSTALLER_FILE } from './following-computer.ts';
import { refusalIn } from './refusal.ts';

it('leaves a whole update or none, wherever it is killed, and takes it the next time', async () => {
  const outfile = join(SHIPPED, 'updating-computer.js');
  await build({
    entryPoints: [join(import.meta.dirname, 'updating-computer.ts')],
    ...{ outfile, bundle: true, platform: 'node', format: 'esm', packages: 'external' },
  });
  async function run(folder: string, diesBefore = 0) {
    const computer = spawn(process.execPath, [outfile, folder, String(diesBefore)], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const [said] = await Promise.all([text(computer.stdout), once(computer, 'close')]);
    return said === '' ? null : JSON.parse(said);
  }

  const { changes } = await run(await temporaryFolder());
  for (let round = 1; round <= KILLS; round += 1) {
    const folder = await temporaryFolder();
    expect(await run(folder, Math.ceil((changes * round) / KILLS))).toBeNull();
    const update = verifyUpdateFile(join(folder, 'kelvora-1.1.0.exe'), INSTALLER_FILE);
    expect(await update.catch(refusalIn)).toBe('FILE_SIZE_MISMATCH missing');
    expect(await readUpdateState(folder)).toMatchObject({ reset: false });
    expect(await run(folder)).toMatchObject({ outcome: 'taken' });
  }
});
