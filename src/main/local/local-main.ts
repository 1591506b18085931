import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktop } from '../../platform/desktop.ts';
import { createWindowHost, windowHostCommand } from '../../platform/window-host.ts';
import { errorName } from '../../shared/coded-error.ts';
import { BUILD_VALUES } from './build/build-values.ts';
import { LOCAL_APPLICATION_IDENTITY } from './configuration/identity.ts';
import { prepareLocalShellBeforeReady } from './front/prepare-local-shell.ts';
import { createBoundedLog } from './log/bounded-log.ts';
import {
  clearEndingMark,
  endingWaitLine,
  waitForClosingProcess,
} from './quit/local-ending-mark.ts';
import { beginRemovalFinishingMode, readHandover } from './removal/finishing-mode.ts';
import { REMOVAL_FINISH_SWITCH, REMOVAL_SCREEN_SWITCH } from './removal/local-workspace-removal.ts';
import { composeShell } from './start-up/compose-shell.ts';
import { endingPorts } from './start-up/ending-ports.ts';
import { createQuitRoad } from './start-up/quit-road.ts';
import { computerPlaces, settleRun } from './start-up/run-settings.ts';

const startedAtMs = Date.now();
const resources = dirname(fileURLToPath(import.meta.url));
const desktop = createDesktop({
  host: createWindowHost({ command: windowHostCommand(join(resources, 'window-host')) }),
  facts: {
    name: LOCAL_APPLICATION_IDENTITY.internalName,
    version: BUILD_VALUES.version,
    packaged: BUILD_VALUES.packaged,
    resources,
  },
});
const { application: app } = desktop;

if (app.args.includes(REMOVAL_FINISH_SWITCH)) await finishRemoval();
else await start();

async function start(): Promise<void> {
  const { config, profile } = settleRun(app);
  const log = createBoundedLog({ folder: profile.logs });
  process.on('unhandledRejection', error => log(`a step failed unseen: ${errorName(error)}`));

  const ending = endingPorts(profile.userData);
  const waited = endingWaitLine(waitForClosingProcess(ending));
  if (waited !== null) log(waited);
  if (!app.requestLock()) {
    log(
      'start: Kelvora is already open on this profile: it was told, and this start ends: LOCAL_START_ALREADY_OPEN',
    );
    app.exit(0);
    return;
  }
  clearEndingMark(ending);

  // The engine reads where the private host lies when it starts, so it waits for the front.
  let preparedError: unknown = null;
  const preparing = prepareLocalShellBeforeReady({ app }).catch(error => {
    preparedError = error;
    return null;
  });
  app.holdReady(preparing);
  const quitRoad = createQuitRoad(desktop, { folder: profile.userData, ending, log });
  await app.whenReady();
  const application = await composeShell({
    desktop,
    config,
    profile,
    prepared: await preparing,
    preparedError,
    startedAtMs,
    quitRoad,
    log,
  });
  if (app.args.includes(REMOVAL_SCREEN_SWITCH)) application.askRemovalAtStart();
  await application.start();
}

async function finishRemoval(): Promise<void> {
  await beginRemovalFinishingMode({
    places: computerPlaces(app),
    temporaryRoot: app.folder('temp'),
    setUserData(folder) {
      app.setFolder('userData', folder);
      app.setFolder('sessionData', folder);
      app.setFolder('logs', join(folder, 'logs'));
    },
    readStdin: (limitBytes, waitMs) => readHandover(process.stdin, limitBytes, waitMs),
    exit: app.exit,
  });
}
