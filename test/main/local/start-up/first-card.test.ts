/*
 * Checks whether the first window shows itself when the computer opened the program at login, and
 * in which language the engine starts. The helper stores a preference, opens the ground of an
 * installed Mac program on a played desktop, and waits until that desktop is ready. The tests then
 * read the played windows, the log and the switches the engine was started with.
 */
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { localDataFolders } from '../../../../src/main/local/configuration/folders.ts';
import {
  type LocalShellSettings,
  openLocalShellSettings,
} from '../../../../src/main/local/preferences/local-shell-settings.ts';
import { endingPorts } from '../../../../src/main/local/quit/local-ending-mark.ts';
import { createQuitRoad } from '../../../../src/main/local/quit/quit-road.ts';
import { openFirstCard } from '../../../../src/main/local/start-up/first-card.ts';
import { openGround } from '../../../../src/main/local/start-up/program-ground.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { settled } from '../../../support/manual-clock.ts';
import { SHIPPED_LAYOUT } from '../../../support/shipped.ts';

/** The ground of an installed program on a Mac, which the computer opened at login. */
async function openedAtLogin(choose: (preferences: LocalShellSettings) => Promise<unknown>) {
  // The desktop is not ready at first, since openGround must run before whenReady: the language
  // switch has to be set before the engine starts.
  const { desktop, host, folder } = await testDesktop({ ready: false });
  const installedOnMac = {
    ...desktop.application,
    platform: 'darwin',
    packaged: true,
    args: ['--kelvora-local-start-hidden'],
  } as const;
  const log: string[] = [];
  const profile = { userData: folder, logs: join(folder, 'logs') };
  const preferences = await openLocalShellSettings({
    file: localDataFolders(folder, installedOnMac.platform).shellPreferences,
    fallbackLanguage: 'en',
    log: line => log.push(line),
  });
  // The ground receives the folder and not this object, so the choice must be stored there before
  // openGround runs.
  await choose(preferences);
  const ground = await openGround({
    desktop: { ...desktop, application: installedOnMac },
    config: {
      development: false,
      layout: SHIPPED_LAYOUT,
      profile: null,
      account: { serviceOrigin: 'https://account.test' },
      allowLoopbackHttp: false,
      language: null,
    },
    profile,
    prepared: null,
    preparedError: null,
    startedAtMs: 0,
    programFile: '',
    quitRoad: createQuitRoad(desktop, {
      folder,
      ending: endingPorts(folder),
      process: { on: () => {} },
      log: () => {},
    }),
    log: line => log.push(line),
  });
  await desktop.application.whenReady();
  return { ground, desktop, host, log };
}

// Both rows carry the argument for a hidden start, so the stored wish decides. Wanted gives hidden
// = 1: no visible window (1 - 1 = 0) and one "not shown" line in the log. Not wanted gives one
// visible window and no such line.
it.each([
  ['the computer opened it at login, as the person wants', true, 1],
  ['the person does not want it opened at login', false, 0],
])('comes up by itself unless %s', async (_, wanted, hidden) => {
  const { ground, desktop, log } = await openedAtLogin(({ recordOpenAtLogin }) =>
    recordOpenAtLogin(wanted),
  );
  const card = openFirstCard(ground);
  const seen = () => desktop.windows.all().filter(window => window.isVisible()).length;
  // A Mac would bring up what is to fill the screen.
  const filling = () => desktop.windows.all().filter(window => window.isSimpleFullScreen()).length;
  // A hidden card must not be set to fill the screen either, since that alone would show it.
  expect(filling()).toBe(1 - hidden);
  expect([seen(), log.filter(line => line.includes('not shown')).length]).toEqual([
    1 - hidden,
    hidden,
  ]);
  // Brings up a card that was held back, and leaves one already shown as it is: both rows end with
  // one visible window that fills the screen.
  card.forward();
  await settled();
  expect([seen(), filling()]).toEqual([1, 1]);
});

it('starts the engine in the language of the workspace', async () => {
  const { host } = await openedAtLogin(({ recordShellLanguage }) => recordShellLanguage('he'));
  // "he" differs from the fallback "en", so the value can only come from the stored choice.
  expect(host.started()?.switches.lang).toBe('he');
});
