import type { Desktop } from '../../../platform/desktop.ts';
import type { TlsTrust } from '../../../platform/network/new-connection.ts';
import type { PeerJudge, Session } from '../../../platform/sessions.ts';
import {
  LOCAL_PAGE_PARTITION,
  SHELL_WINDOW_PARTITION,
} from '../../../shared/contracts/local-constants.ts';
import type { Log } from '../../../shared/guarded.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../../../shared/identity.ts';
import { type InterfaceLanguage, numberLocale } from '../../../shared/interface-language.ts';
import { shellLanguageFrom } from '../../../shared/texts/shell-language.ts';
import { startedWithTheComputer } from '../../devices/login-item/login-item.ts';
import { createMainWindowLook } from '../../main-window/main-window-look.ts';
import { createPageGate } from '../../page-gate/page-gate.ts';
import { createSettingsStores, type SettingsStores } from '../../page-gate/settings-stores.ts';
import { createBrowserPeerGuard } from '../../web-safety/local-browser-peer-guard.ts';
import { getLocalUnsafeUrlCategory } from '../../web-safety/local-filter-lists.ts';
import { configureLocalSpellCheck } from '../../web-safety/local-spell-check.ts';
import { createSiteFilter, type SiteFilter } from '../../web-safety/site-filter.ts';
import { createUserPartitions } from '../../web-safety/user-partitions.ts';
import type { ApplicationFactories } from '../application/application-factories.ts';
import { thisBuild } from '../build/this-build.ts';
import { localDataFolders } from '../configuration/folders.ts';
import type { LocalFront } from '../front/local-front.ts';
import { openLocalShellSettings } from '../preferences/local-shell-settings.ts';
import { createLostWindows } from '../quit/lost-windows.ts';
import type { QuitRoad } from '../quit/quit-road.ts';
import { refuseEveryPermission, useNoProxy } from '../session/session-rules.ts';
import type { UpdatesHere } from '../updates/updates-here.ts';
import { openCardWindows } from './card-windows.ts';
import { connectionsOfRun } from './connections-of-run.ts';
import type { RunSettings } from './run-settings.ts';

export interface ProgramPorts extends RunSettings {
  readonly desktop: Desktop;
  readonly prepared: { readonly front: LocalFront } | null;
  readonly preparedError: unknown;
  readonly startedAtMs: number;
  /** The main program's own file, which names this build. */
  readonly programFile: string;
  readonly quitRoad: QuitRoad;
  /** The true one when absent. */
  readonly createAccountClient?: ApplicationFactories['createAccountClient'] | undefined;
  /** Which addresses pages of any kind may reach; those of the public internet when absent. */
  readonly admitsPeer?: PeerJudge | undefined;
  /** Whom the radio's requests trust; the public authorities when absent. */
  readonly radioTrust?: TlsTrust | undefined;
  /** How it updates itself here; as the build and the computer say when absent. */
  readonly updates?: UpdatesHere | null | undefined;
  readonly log: Log;
}

/** What every component may use; it stands before the first of them. */
export type ProgramGround = Awaited<ReturnType<typeof openGround>>;

export async function openGround(ports: ProgramPorts) {
  const { desktop, config, profile, log } = ports;
  const { application: app, displays } = desktop;
  const { platform, packaged, command } = app;
  const folders = localDataFolders(profile.userData, platform);
  const reading = openLocalShellSettings({
    file: folders.shellPreferences,
    fallbackLanguage: shellLanguageFrom(app.languages()),
    log,
  });
  // What the engine itself writes into pages, as beside a field for files, keeps its first language.
  app.holdReady(
    reading.then(({ pageLanguage }) => app.switches.append('lang', engineLocale(pageLanguage()))),
  );
  const [pageSession, preferences] = await Promise.all([openSessions(ports), reading]);
  const stores = createSettingsStores({
    folder: app.folder('userData'),
    packaged,
    log,
  });
  const look = createMainWindowLook({ displays, stores });
  const build = thisBuild(ports.programFile);
  const loginPlace = { platform, packaged, command, appId: LOCAL_APPLICATION_IDENTITY.appId };
  const startedHidden = startedWithTheComputer({
    chosen: preferences.openAtLogin(),
    place: loginPlace,
    argv: app.args,
  });
  return Object.freeze({
    ...ports,
    folders,
    ...connectionsOfRun(config, process.env, platform),
    /** The session of the workspace's own pages. */
    pageSession,
    preferences,
    /** Where the system finds the program when the person signs in to the computer. */
    loginPlace,
    build,
    /** This build has never started here before. */
    firstStart: preferences.startedBuild() !== build.name,
    /** Started with the computer: nothing comes up before the person asks for it. */
    startedHidden,
    /** Whoever answers a page asks here first. */
    gate: createPageGate(),
    /** The small settings of whatever faces a page. */
    stores,
    lostWindows: createLostWindows(stores),
    look,
    cards: openCardWindows({ desktop, config, look, startedHidden }),
    /** Judges what is browsed to inside the workspace. */
    siteFilter: openSiteFilter(stores),
    /** What that browsing leaves behind lies in these. */
    userPartitions: createUserPartitions({ stores, sessionData: app.folder('sessionData') }),
  });
}

/** With the digits that the program writes itself. */
const engineLocale = (language: InterfaceLanguage) =>
  language === 'ar' ? numberLocale(language) : language;

/** Each run begins with the stored policy alone: nothing of this computer stands above it. */
function openSiteFilter(stores: SettingsStores): SiteFilter {
  const siteFilter = createSiteFilter({ stores, categoryOf: getLocalUnsafeUrlCategory });
  siteFilter.setMachinePolicyOverride(null);
  return siteFilter;
}

/** Readies every session before its first page, and answers that of the workspace's own pages. */
async function openSessions({
  desktop: { application, sessions },
  admitsPeer = createBrowserPeerGuard(),
  log,
}: ProgramPorts): Promise<Session> {
  sessions.on('created', session => {
    configureLocalSpellCheck(session, application.platform);
    session.setPeerJudge(admitsPeer);
  });
  refuseEveryPermission(sessions.default);
  const pageSession = sessions.fromPartition(LOCAL_PAGE_PARTITION);
  await Promise.all([
    connectDirectly(sessions.fromPartition(SHELL_WINDOW_PARTITION), 'shell window', log),
    connectDirectly(pageSession, 'page', log),
  ]);
  return pageSession;
}

async function connectDirectly(session: Session, name: string, log: Log) {
  if (await useNoProxy(session)) return;
  log(`the ${name} session keeps the system proxy settings: LOCAL_NO_PROXY_NOT_SET`);
}
