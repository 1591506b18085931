import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { viewFor } from '../../../src/main/local/cards/local-window-view.ts';
import { packagedConfig } from '../../../src/main/local/configuration/packaged-config.ts';
import { prepareLocalShellBeforeReady } from '../../../src/main/local/front/prepare-local-shell.ts';
import { endingPorts } from '../../../src/main/local/quit/local-ending-mark.ts';
import { createQuitRoad } from '../../../src/main/local/quit/quit-road.ts';
import { composeShell } from '../../../src/main/local/start-up/compose-shell.ts';
import { createDesktop } from '../../../src/platform/desktop.ts';
import { createNetwork } from '../../../src/platform/network/network.ts';
import { createWindowHost, windowHostCommand } from '../../../src/platform/window-host.ts';
import { accountClientAt } from '../../../test/support/account-client.ts';
import { accountServiceForTest, GRACE } from '../../../test/support/account-service.ts';
import { memoryKeyStore } from '../../../test/support/memory-key-store.ts';
import { openOutsideSite } from '../../../test/window/outside-site.ts';
import { BUILD } from '../../build.mjs';

/** The whole program but for the account service; a person opened its workspace for the first time. */
export async function openProgram(folder: string, pin: string) {
  const site = await openOutsideSite();
  const host = createWindowHost({ command: windowHostCommand(join(BUILD, 'window-host')) });
  const desktop = createDesktop({
    host,
    facts: { name: 'Bench', version: '1.0.0', packaged: false, resources: BUILD },
    keyStore: memoryKeyStore(),
    network: createNetwork({ host, resolve: site.resolve }),
  });
  const { application: app } = desktop;
  for (const name of ['userData', 'sessionData'] as const) app.setFolder(name, folder);
  app.on('all-windows-closed', () => {});
  app.requestLock();
  site.trustIn(desktop);
  const preparing = prepareLocalShellBeforeReady({ app });
  app.holdReady(preparing);

  const profile = { userData: folder, logs: join(folder, 'logs') };
  const log = () => {};
  // It ends with this process.
  const service = await accountServiceForTest({}, () => {});
  const { layout } = packagedConfig({
    resourcesPath: BUILD,
    accountServiceOrigin: service.service.origin,
  });
  const config = {
    development: true,
    layout,
    profile,
    account: { serviceOrigin: service.service.origin },
    allowLoopbackHttp: true,
    language: 'en',
  } as const;
  const program = await composeShell({
    desktop,
    config,
    profile,
    prepared: await preparing,
    preparedError: null,
    startedAtMs: Date.now(),
    programFile: '',
    quitRoad: createQuitRoad(desktop, { folder, ending: endingPorts(folder), process, log }),
    createAccountClient: options => accountClientAt(service, { person: GRACE }, options),
    admitsPeer: site.admitsPeer,
    log,
  });
  if (program === null) throw new Error('Nobody closed the program.');
  await program.start();
  const shows = (screen: string | null) =>
    until(() => (viewFor(program.current())?.screen ?? null) === screen);
  await shows('recovery-key');
  await program.acknowledgeRecoveryKey();
  await shows('documents');
  await program.acceptDocuments({ adult: true, accepted: true });
  await shows('first-run');
  await program.signIn('google');
  await shows('confirm-account');
  await program.confirmAccount();
  await shows('pin-setup');
  await program.setPin(pin);
  await shows(null);

  return {
    program,
    /** The workspace shows a page from outside. */
    async showOutsidePage() {
      const page = desktop.pages.all().find(({ url }) => url().endsWith('/desktop'));
      const bounds = { x: 100, y: 100, width: 800, height: 500, visible: true };
      const view = { id: 'bench', url: site.url('/links'), visible: true, bounds };
      await page?.run(`kelvora.managedBrowser.create(${JSON.stringify(view)}); 0`);
      await until(() => desktop.pages.all().some(({ title }) => title() === 'Links'));
    },
  };
}

async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await wait(100);
}
