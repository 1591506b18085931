/*
 * Runs Python scripts that stand in for the last word of the window host's command, so that code
 * for other systems is tried on this one. Each script gets the host's path as its last argument.
 */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { windowHostPrograms } from '../../src/platform/window-host.ts';

it.each([
  ['opens the program at a sign-in', 'login-items.py'],
  ['hears of the person and the computer', 'presence.py'],
  ['knows what the program may hear and see', 'device-access.py'],
  ['shows notifications by the icon near the clock', 'tray-messages.py'],
])('%s where the tests do not run', (_, script) => {
  const host = join(import.meta.dirname, '../../src/platform/window-host');
  const [python, ...words] = windowHostPrograms(host).command;
  const played = words.with(-1, join(import.meta.dirname, script));
  // `-B` keeps Python from leaving bytecode files among the sources.
  const { status, stderr } = spawnSync(python, ['-B', ...played, host], { encoding: 'utf8' });
  expect(status, stderr).toBe(0);
});
