/*
 * Starts the program through npm, as a developer would, and follows it by its processes and by
 * what it prints. It waits for the window and for the build tool to end, restarts the program from
 * its box, and then kills npm to see that everything below it ends too.
 */
import { execFileSync, spawn } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { browse } from '../support/browse.ts';
import { processesBelow } from '../support/processes.ts';
import { SHIPPED } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

const BUILDING_MS = 120_000;

test('the program runs without what built it, is started again beside its services, and ends with its npm', async () => {
  const build = `${SHIPPED}-started`;
  // Without these two the program cannot open on the screen of whoever runs the test.
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...env } = process.env;
  Object.assign(env, { XDG_CONFIG_HOME: await temporaryFolder(), KELVORA_BUILD_FOLDER: build });
  // A second configuration is refused: the start fails, and a box asks whether to try again.
  const args = ['start', '--', '--kelvora-local-dev-config='];
  const npm = spawn('npm', args, { env, stdio: ['ignore', 'pipe', 'ignore'] });
  onTestFinished(() => {
    npm.kill('SIGKILL');
    // What it started ends a moment later, and may still write there.
    rmSync(build, { recursive: true, force: true, maxRetries: 9 });
  });
  let said = '';
  npm.stdout.on('data', bytes => {
    said += bytes;
  });
  const programNow = () => processesBelow(npm.pid, 'local-main.js')[0]?.pid;

  const begun = { timeout: BUILDING_MS };
  await expect.poll(() => processesBelow(npm.pid, 'window-host'), begun).toHaveLength(1);
  await expect.poll(() => processesBelow(npm.pid, 'esbuild')).toEqual([]);

  const first = programNow();
  // The s flag lets the match span lines. The screen, such as :5, then serves as DISPLAY for the
  // key presses.
  const [, service = '', screen, picture = ''] =
    /commands at (\S+).*\((:\d+)\).* shows: (\S+)/s.exec(said) ?? [];
  const pressReturn = (more = {}) =>
    execFileSync('xdotool', ['key', 'Return'], {
      env: { ...env, DISPLAY: screen, ...more },
      stdio: 'pipe',
    });
  const startedAgain = () => {
    pressReturn();
    // While no program runs, first stands in, so the gap between two programs does not count as a
    // restart.
    return (programNow() ?? first) !== first;
  };
  // As another user of the computer.
  expect(() => pressReturn({ XAUTHORITY: '/dev/null' })).toThrow('Authorization required');
  await expect.poll(() => existsSync(picture)).toBe(true);
  await expect.poll(startedAgain, begun).toBe(true);
  await browse(service);

  // Shows that there is something to end, without which the empty list below would prove nothing.
  // npm cannot catch SIGKILL, so it cannot tidy up itself.
  expect(processesBelow(0, build)).not.toEqual([]);
  npm.kill('SIGKILL');
  await expect.poll(() => processesBelow(0, build)).toEqual([]);
  await expect.poll(() => existsSync(picture)).toBe(false);
});
