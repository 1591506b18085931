/*
 * Builds the application out of the ground laid before it, turning the desktop's ports into the
 * shapes that the application takes. Settings and ports run inward through the options, and
 * control comes back through the hooks, by which the application asks the shell, the notices and
 * the page gate during the run. What the local programs print goes to a file in a development run
 * and otherwise through a keeper into the log.
 */
import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { safely } from '../../../shared/guarded.ts';
import type { LocalDesktopShell } from '../../desktop-shell/local-desktop-shell.ts';
import { lockSignalsFrom } from '../access/access-ports.ts';
import { createVimraAccountClient } from '../account/client/create-account-client.ts';
import { nodeAccountHttpTransport } from '../account/service/node-account-http-transport.ts';
import type { ApplicationHooks } from '../application/application-options.ts';
import { createLocalApplication, type LocalApplication } from '../application/local-application.ts';
import { stampedLine } from '../log/bounded-log.ts';
import { createSyncLineKeeper } from '../log/sync-line-keeper.ts';
import { LOCAL_BACKEND_CHILD } from '../programs/child-definitions.ts';
import { childProcessLauncher } from '../programs/child-process-launcher.ts';
import { accountOfRun } from './account-of-run.ts';
import { composeParts } from './compose-parts.ts';
import type { PersonNotices } from './person-notices.ts';
import type { ProgramGround } from './program-ground.ts';
import { removalHooks } from './removal-hooks.ts';

/** What the application asks of components made after it. */
interface Later {
  /**
   * Has to be a function: the shell takes the finished application as an argument, so the two
   * cannot be handed to each other ready-made. Calling it while the application is still being
   * composed would come too early.
   */
  readonly shell: () => LocalDesktopShell;
  readonly notices: () => PersonNotices;
  readonly confirmDisconnect: () => Promise<boolean>;
  /** The person's quit, with its questions. */
  readonly quit: () => void;
}

/** The application: it owns the workspace, its programs and its lock for the whole run. */
export function composeApplication(ground: ProgramGround, later: Later): LocalApplication {
  const { desktop, config, profile, preferences, build } = ground;
  const { application: app, sessions, presence } = desktop;
  // The account found here replaces the one in the config, because it is written after the spread.
  // registerAs goes another way: it is added to the options of the default account client, and a
  // client maker supplied by the ground does not receive it.
  const { account, registerAs } = accountOfRun(config, process.env);
  return createLocalApplication({
    config: { ...config, account },
    settings: preferences,
    profile,
    prepared: ground.prepared,
    preparedError: ground.preparedError,
    startInfo: {
      startedAtMs: ground.startedAtMs,
      firstStartAfterInstall: ground.firstStart,
      // The result is dropped with void, so nothing waits until the build's name is recorded.
      onSettled: () => void preferences.recordStartedBuild(build.name),
    },
    platform: app.platform,
    appVersion: app.version,
    preferredLanguages: app.languages(),
    countryCode: app.country(),
    hasSingleInstanceLock: app.hasLock,
    localSession: ground.pageSession,
    defaultSession: sessions.default,
    keyStore: desktop.keyStore,
    // A transport is made for each list of origins asked for, and the list is fixed in it from
    // then on.
    transportTo: allowedOrigins =>
      nodeAccountHttpTransport({ allowedOrigins, network: desktop.network }),
    baseLauncher: childProcessLauncher(),
    // A dynamic import reads its argument as a URL. A Windows path such as C:\engine.js would be
    // taken for an address with the scheme "c:", so the path becomes a file URL first.
    loadEngine: file => import(pathToFileURL(file).href),
    parentEnvironment: process.env,
    openExternal: desktop.outside.openAddress,
    // A computer that cannot tell counts as online: the request itself will show.
    network: { isOnline: () => safely(presence.isOnline, true) },
    power: {
      onSuspend: listener => presence.on('suspend', listener),
      onResume: listener => presence.on('resume', listener),
    },
    lockSignals: lockSignalsFrom(presence),
    channels: desktop.channels,
    partFactories: composeParts(ground),
    mailOffers: ground.offers.mail,
    hooks: hooksFor(ground, later),
    quit: later.quit,
    restart: ground.quitRoad.restart,
    log: ground.quitRoad.log,
    processOutput: processOutput(ground),
    factories: {
      createAccountClient:
        ground.createAccountClient ??
        (options => createVimraAccountClient({ ...options, registerAs })),
    },
  });
}

function hooksFor(
  { desktop, preferences, pageSession, gate, quitRoad }: ProgramGround,
  { shell, notices, confirmDisconnect }: Later,
): ApplicationHooks {
  // The hooks that need the shell or the notices are arrows, so the lookup happens when the hook
  // fires. Writing shell().beforeLock here directly would run the lookup at once, before there is
  // a shell.
  return {
    idleLockMinutes: preferences.idleLockMinutes,
    idleSeconds: desktop.presence.idleSeconds,
    windowShown: () => shell().mainWindowPort.windowShown(),
    beforeLock: (reason, deadlineAt) => shell().beforeLock(reason, deadlineAt),
    idleLockWaits: (idle, limit) => shell().idleLock.idleLockWaits(idle, limit),
    lockCovers: (reason, idle, limit) => shell().idleLock.lockCovers(reason, idle, limit),
    askToClosePages: operation => shell().askToClosePages(operation),
    // Two conditions together: the call comes from the workspace's own session, and the gate names
    // a refusal for the channel. A sender from another session gets false here whatever the gate
    // would say.
    refusesPageCall: ({ sender }, channel) =>
      sender.session === pageSession && gate.pageCallRefusal(channel) !== null,
    tellConnectionLost: reason => notices().tellConnectionLost(reason),
    confirmDisconnect,
    showProfileFolder: quitRoad.showProfileFolder,
    removal: removalHooks(desktop, quitRoad),
  };
}

/** A developer reads all that the programs say; an installed program keeps only the coded lines. */
function processOutput({ config, profile, log }: ProgramGround) {
  // Both branches give a function of the child's name and its line, so the application need not
  // know which kind of run it is in.
  return config.development
    ? createProcessesLog(profile.logs)
    : createSyncLineKeeper({ fromChild: LOCAL_BACKEND_CHILD, write: log }).take;
}

const PROCESSES_LOG_FILE = 'local-processes.log';

/** Keeps every line the local programs write, without a bound: for development runs alone. */
function createProcessesLog(folder: string): (child: string, line: string) => void {
  const file = join(folder, PROCESSES_LOG_FILE);
  return (child, line) => {
    // Synchronous calls keep the lines in the order in which they arrived. The folder is made
    // before each append, so logging goes on if the folder is deleted during the run, and
    // recursive lets mkdir accept one that exists.
    const write = () => {
      mkdirSync(folder, { recursive: true });
      appendFileSync(file, stampedLine(Date.now(), `${child}: ${line}`));
    };
    // A full disk or a locked file must not disturb the run, so a failed write loses its line and
    // nothing more.
    safely(write, undefined);
  };
}
