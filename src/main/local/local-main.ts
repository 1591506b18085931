/*
 * Runs on import: creates the desktop, then either finishes a removal or starts the program. A
 * start settles its settings, opens the log, installs the fault handlers, takes the profile's lock
 * and creates the quit road before it composes and starts the application. What fails from the
 * lock onwards meets in one catch, which shows the failure and ends by the quit road, or without
 * it where none exists yet. The functions share the one desktop and its application object.
 */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktop, type Desktop } from '../../platform/desktop.ts';
import { BUILD_VALUES } from '../../shared/build-values.ts';
import { PRIVATE_SCHEMES } from '../../shared/contracts/private-schemes.ts';
import { LOCAL_APPLICATION_IDENTITY, localAppUserModelId } from '../../shared/identity.ts';
import { shellLanguageFrom } from '../../shared/texts/shell-language.ts';
import { codeOf } from './application/application-core.ts';
import { RESOURCES } from './build/resources.ts';
import { LocalApplicationError } from './configuration/application-error.ts';
import type { LocalConfiguration } from './configuration/configuration.ts';
import { prepareLocalShellBeforeReady } from './front/prepare-local-shell.ts';
import { createBoundedLog } from './log/bounded-log.ts';
import { recordMessageBoxes } from './log/message-box-record.ts';
import { endFailedStart } from './quit/failed-start/end-failed-start.ts';
import {
  failureSentence,
  type StartFailureChoice,
  showStartFailure,
} from './quit/failed-start/start-failure-box.ts';
import {
  clearEndingMark,
  endingPorts,
  endingWaitLine,
  waitForClosingProcess,
} from './quit/local-ending-mark.ts';
import { createQuitRoad, type QuitRoad } from './quit/quit-road.ts';
import { beginRemovalFinishingMode, readHandover } from './removal/finishing-mode.ts';
import { REMOVAL_FINISH_SWITCH, REMOVAL_SCREEN_SWITCH } from './removal/removal-switches.ts';
import { composeProgram } from './start-up/compose-program.ts';
import { windowHost } from './start-up/early-window-host.ts';
import type { ProgramPorts } from './start-up/program-ground.ts';
import { computerPlaces, type RunSettings, settleRun } from './start-up/run-settings.ts';

/**
 * The beginning of the process in epoch milliseconds, earlier than the loading of this module;
 * timeOrigin carries fractions, hence the rounding.
 */
const startedAtMs = Math.round(performance.timeOrigin);
const programFile = fileURLToPath(import.meta.url);
const desktop = createDesktop({
  host: windowHost,
  facts: {
    name: LOCAL_APPLICATION_IDENTITY.internalName,
    version: BUILD_VALUES.version,
    packaged: BUILD_VALUES.packaged,
    resources: RESOURCES,
    taskbarId: localAppUserModelId(BUILD_VALUES.packaged),
    schemes: PRIVATE_SCHEMES,
  },
});
const { application: app } = desktop;

// The switch replaces the whole start: on that branch neither the run's settings nor the profile's
// lock are taken here.
if (app.args.includes(REMOVAL_FINISH_SWITCH)) await finishRemoval();
else await start();

async function start(): Promise<void> {
  // Closing windows never ends the program: without this the platform would.
  app.on('all-windows-closed', () => {});
  const { config, profile } = settleRun(app);
  const log = createBoundedLog({ folder: profile.logs });
  const kind = runKind(config);
  log(`start: ${kind}`);
  windowHost.on('ready', ({ binding }) => log(`start: windows by ${binding}`));
  windowHost.on('pages.half-walled', () =>
    log("start: pages have no user namespace of their own, so the engine's sandbox is not whole"),
  );
  windowHost.on('network.no-usable-proxy', () =>
    log(
      "network: the system's settings name only proxies of other kinds than HTTP and SOCKS 5, so connections are refused",
    ),
  );
  // Only the dialogs are exchanged, and only in development. A refused configuration has a kind of
  // its own, so its failure box is not recorded; the quit road below gets the plain desktop.
  const recorded =
    kind === 'development'
      ? { ...desktop, dialogs: recordMessageBoxes(desktop.dialogs, log) }
      : desktop;
  // With this listener Node does not end the process for a rejected promise; an uncaught exception
  // below does end the program.
  process.on('unhandledRejection', error => {
    log('an unexpected failure was caught (unhandled rejection)');
    tellDeveloper(error);
  });

  // Stays null until the lock is held; the exception handler and the catch both read it to choose
  // how to end.
  let quitRoad: QuitRoad | null = null;
  process.on('uncaughtException', error => {
    log('an unexpected failure ends the program (uncaught exception)');
    tellDeveloper(error);
    if (quitRoad) quitRoad.endAfterFault();
    else app.exit(1);
  });
  try {
    const ending = endingPorts(profile.userData);
    // The wait comes before the lock is asked for, since a process that is still closing could
    // otherwise be met as an open copy.
    const waited = endingWaitLine(waitForClosingProcess(ending));
    if (waited !== null) log(waited);
    const lock = await app.requestLock(log);
    if (lock === 'told') {
      log(
        'start: Kelvora is already open on this profile: it was told, and this start ends: LOCAL_START_ALREADY_OPEN',
      );
      app.exit(0);
      return;
    }
    if (lock === 'unheard') {
      log(
        'start: Kelvora is already open on this profile, but takes no message: LOCAL_SECOND_COPY',
      );
      await endWithoutStop(await askAfterFailedStart(recorded, 'LOCAL_SECOND_COPY'));
      return;
    }
    // Reached only when no other copy answered for the lock, so a start that gives way leaves the
    // mark as it was.
    clearEndingMark(ending);
    quitRoad = createQuitRoad(desktop, { folder: profile.userData, ending, process, log });
    // A refused configuration is a value until here. Thrown this late, it lets an open copy be
    // told first and its failure end by the quit road.
    if (config instanceof LocalApplicationError) throw config;
    await open({ desktop: recorded, config, profile, quitRoad, log });
  } catch (error) {
    // The refused configuration is the very object thrown above and was already logged as the
    // run's kind, so only other errors get this line.
    if (error !== config) log('the start failed while Kelvora was being put together');
    tellDeveloper(error);
    const choice = await askAfterFailedStart(recorded, codeOf(error));
    const end = quitRoad?.endFailedStart ?? endWithoutStop;
    await end(choice);
  }
}

async function open(
  run: RunSettings & Pick<ProgramPorts, 'desktop' | 'quitRoad' | 'log'>,
): Promise<void> {
  // The engine reads where the private host lies when it starts, so it waits for the front.
  let preparedError: unknown = null;
  // The failure is kept as a value: the promise given to holdReady never rejects, and the
  // composition receives null together with the error.
  const preparing = prepareLocalShellBeforeReady({ app }).catch(error => {
    preparedError = error;
    return null;
  });
  // Must be called before the await, while readiness can still be held back.
  app.holdReady(preparing);
  const prepared = await preparing;
  const application = await composeProgram({
    ...run,
    prepared,
    preparedError,
    startedAtMs,
    programFile,
  });
  // Null means there is nothing to start; open returns normally and no failure box appears.
  if (application === null) return;
  if (app.args.includes(REMOVAL_SCREEN_SWITCH)) application.askRemovalAtStart();
  await application.start();
}

async function askAfterFailedStart(shown: Desktop, code: string): Promise<StartFailureChoice> {
  try {
    // A start can fail before the application is ready, so the box waits for it.
    await app.whenReady();
    const language = shellLanguageFrom(app.languages());
    return await showStartFailure(shown, { sentence: failureSentence(code, language), language });
  } catch {
    // Nothing can be shown on this computer: the log and the exit code tell of it.
    return 'close';
  }
}

/** Where not even the profile's lock could be taken, nothing runs. */
function endWithoutStop(choice: StartFailureChoice): Promise<void> {
  const { relaunch, exit } = app;
  // The two stopping steps are empty because no quit road exists on this path; relaunching and
  // exiting are the real ones.
  return endFailedStart(choice, { stop() {}, killAllNow() {}, relaunch, exit });
}

/** The log of an installed program names no error's text: it may hold values from outside. */
function tellDeveloper(error: unknown) {
  if (!app.packaged) console.error(error);
}

function runKind(config: LocalConfiguration | LocalApplicationError): string {
  // Must be tested first: only past this line is the value a configuration with a development
  // field.
  if (config instanceof LocalApplicationError) return 'configuration refused';
  return config.development ? 'development' : 'packaged';
}

async function finishRemoval(): Promise<void> {
  await beginRemovalFinishingMode({
    places: computerPlaces(app),
    temporaryRoot: app.folder('temp'),
    // Moves all three folders together, with the logs inside the given one.
    setUserData(folder) {
      app.setFolder('userData', folder);
      app.setFolder('sessionData', folder);
      app.setFolder('logs', join(folder, 'logs'));
    },
    readStdin: (limitBytes, waitMs) => readHandover(process.stdin, limitBytes, waitMs),
    exit: app.exit,
  });
}
