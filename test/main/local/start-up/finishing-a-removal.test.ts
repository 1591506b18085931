/*
 * Starts the shipped program as a process of its own and checks that it deletes the profile
 * folder. The test writes a removal ticket, hands it over together with the id of an ended
 * process, and then watches the disk.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  removalHandover,
  writeRemovalTicket,
} from '../../../../src/main/local/removal/removal-ticket.ts';
import { removalHooks } from '../../../../src/main/local/start-up/removal-hooks.ts';
import { programs } from '../../../../src/platform/programs.ts';
import { SHIPPED } from '../../../support/shipped.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

// Elsewhere no variable moves the person's own profile out of the way.
it.runIf(process.platform === 'linux')(
  'the program that is shipped deletes the profile once the first process has ended',
  async () => {
    const home = await temporaryFolder();
    // Has to be set before the program is started, so that the profile it finds is the temporary
    // one made below.
    vi.stubEnv('XDG_CONFIG_HOME', home);
    onTestFinished(() => void vi.unstubAllEnvs());
    const profile = join(home, 'Kelvora', 'vimra-local');
    mkdirSync(join(profile, 'logs'), { recursive: true });
    writeFileSync(join(profile, 'local-shell.json'), '{}');
    // spawnSync returns after the child has exited, so this id belongs to a process that is
    // already gone and the removal has nothing left to wait for.
    const ended = spawnSync(process.execPath, ['-e', '']).pid;
    const ticket = writeRemovalTicket(profile, ended, Date.now());
    const application = {
      platform: process.platform,
      packaged: true,
      command: [process.execPath, join(SHIPPED, 'local-main.js')] as const,
      name: () => 'Kelvora',
      folder: () => home,
    };
    const hooks = removalHooks({ application, programs }, { quit: () => {}, log: () => {} });
    expect(hooks.startFinishingMode(removalHandover(ticket, ended))).toBe(true);
    // The deletion happens in the other process, after the start has already reported true, so it
    // has to be polled for.
    await expect.poll(() => existsSync(profile)).toBe(false);
  },
);
