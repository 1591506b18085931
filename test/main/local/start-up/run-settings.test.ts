/*
 * Checks that an installed program does not pass a key named in its environment on to the engine's
 * list of keys whose certificate errors are ignored.
 */
import { expect, it, vi } from 'vitest';
import { settleRun } from '../../../../src/main/local/start-up/run-settings.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

it('an installed program trusts nobody that its surroundings name', async () => {
  vi.stubEnv('KELVORA_WEB_KEY', 'somebody');
  vi.stubEnv('XDG_CONFIG_HOME', await temporaryFolder());
  // Not ready yet, because the engine takes its switches when it starts.
  const { application } = (await testDesktop({ ready: false })).desktop;
  settleRun(application);
  expect(application.switches.value('ignore-certificate-errors-spki-list')).toBe('');
});
