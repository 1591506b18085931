import { spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { safely } from '../../src/shared/guarded.ts';
import { processesBelow } from '../support/processes.ts';
import { SHIPPED } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

const BUILDING_MS = 120_000;

test(
  'the program runs without what built it, and ends with the npm that started it',
  async () => {
    const build = `${SHIPPED}-started`;
    const { DISPLAY: _, ...env } = process.env;
    Object.assign(env, { XDG_CONFIG_HOME: await temporaryFolder(), KELVORA_BUILD_FOLDER: build });
    const npm = spawn('npm', ['start'], { env, stdio: 'ignore' });
    onTestFinished(() => {
      npm.kill('SIGKILL');
      rmSync(build, { recursive: true, force: true });
    });

    const begun = { timeout: BUILDING_MS };
    await expect.poll(() => processesBelow(npm.pid, 'window-host'), begun).toHaveLength(1);
    await expect.poll(() => processesBelow(npm.pid, 'esbuild')).toEqual([]);
    const [program] = processesBelow(npm.pid, 'local-main.js');
    npm.kill('SIGKILL');
    await expect.poll(() => safely(() => process.kill(program?.pid ?? 0, 0), false)).toBe(false);
  },
  2 * BUILDING_MS,
);
