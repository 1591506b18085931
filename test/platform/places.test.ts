/*
 * Pins down, on Linux alone, how the folder for application data follows XDG_CONFIG_HOME.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { computerPlace } from '../../src/platform/places.ts';

test.runIf(process.platform === 'linux')(
  'the workspace lies in one place, wherever the program is started',
  () => {
    onTestFinished(() => void vi.unstubAllEnvs());
    vi.stubEnv('XDG_CONFIG_HOME', '~/.config');
    // The tilde is not expanded: a relative value is joined to the home folder as it stands, not
    // to the current folder.
    expect(computerPlace('appData')).toBe(join(homedir(), '~/.config'));
    vi.stubEnv('XDG_CONFIG_HOME', '/elsewhere');
    expect(computerPlace('appData')).toBe('/elsewhere');
  },
);
