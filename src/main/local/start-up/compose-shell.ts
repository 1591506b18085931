import { pathToFileURL } from 'node:url';
import type { Desktop } from '../../../platform/desktop.ts';
import type { Session } from '../../../platform/sessions.ts';
import {
  LOCAL_PAGE_PARTITION,
  SHELL_WINDOW_PARTITION,
} from '../../../shared/contracts/local-constants.ts';
import type { Log } from '../../../shared/guarded.ts';
import { lockSignalsFrom } from '../access/lock-signals.ts';
import { accountStandIn } from '../account/account-stand-in.ts';
import { networkStateFrom, powerEventsFrom } from '../account/computer-state.ts';
import { createLocalApplication, type LocalApplication } from '../application/local-application.ts';
import { thisBuild } from '../build/this-build.ts';
import { LocalApplicationError } from '../configuration/application-error.ts';
import { localDataFolders } from '../configuration/folders.ts';
import type { LocalFront } from '../front/local-front.ts';
import { createProcessesLog } from '../log/processes-log.ts';
import { createSyncLineKeeper } from '../log/sync-line-keeper.ts';
import { openLocalShellSettings } from '../preferences/local-shell-settings.ts';
import { LOCAL_BACKEND_CHILD } from '../programs/child-definitions.ts';
import { childProcessLauncher } from '../programs/child-process-launcher.ts';
import type { QuitRoad } from '../quit/quit-road.ts';
import {
  applyLocalPageSessionRules,
  refuseEveryPermission,
  useNoProxy,
} from '../session/session-rules.ts';
import { createPageGate } from '../shell-profile/page-gate.ts';
import { shellLanguageFrom } from '../texts/shell-language.ts';
import { createWindowsController } from '../windows/windows-controller.ts';
import { removalHooks } from './removal-hooks.ts';
import type { RunSettings } from './run-settings.ts';

export interface ShellPorts extends RunSettings {
  readonly desktop: Desktop;
  readonly prepared: { readonly front: LocalFront } | null;
  readonly preparedError: unknown;
  readonly startedAtMs: number;
  /** The main program's own file, which names this build. */
  readonly programFile: string;
  readonly quitRoad: QuitRoad;
  readonly log: Log;
}

/** Puts the running program together: sessions, application, windows, and the road out. */
export async function composeShell(ports: ShellPorts): Promise<LocalApplication> {
  const { desktop, config, profile, quitRoad, log } = ports;
  const { application: app, sessions, presence } = desktop;
  const { development } = config;
  refuseEveryPermission(sessions.default);
  const pageSession = sessions.fromPartition(LOCAL_PAGE_PARTITION);
  applyLocalPageSessionRules(pageSession, { development });
  const [settings] = await Promise.all([
    openLocalShellSettings({
      file: localDataFolders(profile.userData, app.platform).shellPreferences,
      fallbackLanguage: shellLanguageFrom(app.languages()),
      log,
    }),
    connectDirectly(sessions.fromPartition(SHELL_WINDOW_PARTITION), 'shell window', log),
    connectDirectly(pageSession, 'page', log),
  ]);
  const gate = createPageGate();
  const build = thisBuild(ports.programFile);
  const syncLines = createSyncLineKeeper({ fromChild: LOCAL_BACKEND_CHILD, write: log });
  const application = createLocalApplication({
    config,
    settings,
    profile,
    prepared: ports.prepared,
    preparedError: ports.preparedError,
    startInfo: {
      startedAtMs: ports.startedAtMs,
      firstStartAfterInstall: settings.startedBuild() !== build,
      onSettled: () => void settings.recordStartedBuild(build),
    },
    platform: app.platform,
    appVersion: app.version,
    preferredLanguages: app.languages(),
    countryCode: app.country(),
    hasSingleInstanceLock: app.hasLock,
    localSession: pageSession,
    defaultSession: sessions.default,
    keyStore: desktop.keyStore,
    baseLauncher: childProcessLauncher(),
    loadEngine: file => import(pathToFileURL(file).href),
    parentEnvironment: process.env,
    openExternal: desktop.outside.openAddress,
    network: networkStateFrom(presence),
    power: powerEventsFrom(presence),
    lockSignals: lockSignalsFrom(presence),
    channels: desktop.channels,
    partFactories: [],
    hooks: {
      idleLockMinutes: settings.idleLockMinutes,
      idleSeconds: presence.idleSeconds,
      windowShown: () => windows.windowShown(),
      beforeLock: () => windows.beforeLock(),
      closePageWindows: () => windows.closePageWindows(),
      refusesPageCall: ({ sender }, channel) =>
        sender.session === pageSession && gate.pageCallRefusal(channel) !== null,
      showProfileFolder: quitRoad.showProfileFolder,
      removal: removalHooks(desktop, quitRoad),
    },
    quit: quitRoad.quit,
    log: quitRoad.log,
    processOutput: development ? createProcessesLog(profile.logs) : syncLines.take,
    factories: {
      createAccountClient({ settings }) {
        if (!development) throw new LocalApplicationError('LOCAL_APP_ACCOUNT_SERVICE_UNSET');
        return accountStandIn(settings);
      },
    },
  });
  gate.installLocalPageGate(application.pageGate());
  const windows = createWindowsController({
    application,
    desktop,
    config,
    pageSession,
    pageLanguage: settings.pageLanguage,
    log,
  });
  quitRoad.bind(application, windows);
  return application;
}

async function connectDirectly(session: Session, name: string, log: Log) {
  if (await useNoProxy(session)) return;
  log(`the ${name} session keeps the system proxy settings: LOCAL_NO_PROXY_NOT_SET`);
}
