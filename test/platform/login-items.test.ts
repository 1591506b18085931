/*
 * Runs a Python script against the window host, with the interpreter the host itself would use.
 */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { windowHostPrograms } from '../../src/platform/window-host.ts';

it('opens the program at a sign-in by what Windows and macOS keep for that', () => {
  const host = join(import.meta.dirname, '../../src/platform/window-host');
  const [python] = windowHostPrograms(host).command;
  const script = join(import.meta.dirname, 'login-items.py');
  const { status, stderr } = spawnSync(python, [script, host], { encoding: 'utf8' });
  // The script's error output is the assertion message, so a failed run explains itself.
  expect(status, stderr).toBe(0);
});
