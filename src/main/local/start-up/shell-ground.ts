import { join } from 'node:path';
import type { Desktop } from '../../../platform/desktop.ts';
import type { Session } from '../../../platform/sessions.ts';
import type { Log } from '../../../shared/guarded.ts';
import { createSiteFilter, type SiteFilter } from '../../web-safety/site-filter.ts';
import { localDataFolders } from '../configuration/folders.ts';
import type { LocalFront } from '../front/local-front.ts';
import {
  type LocalShellSettings,
  openLocalShellSettings,
} from '../preferences/local-shell-settings.ts';
import type { QuitRoad } from '../quit/quit-road.ts';
import { createPageDesktop, type PageDesktop } from '../shell-profile/doors/page-desktop.ts';
import { getLocalUnsafeUrlCategory } from '../shell-profile/local-filter-lists.ts';
import { createPageGate, type PageGate } from '../shell-profile/page-gate.ts';
import { createSettingsStores } from '../shell-profile/settings-stores.ts';
import { shellLanguageFrom } from '../texts/shell-language.ts';
import { openSessions } from './open-sessions.ts';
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

/** What every component may use; it stands before the first of them. */
export interface ShellGround extends ShellPorts {
  /** The session of the workspace's own pages. */
  readonly pageSession: Session;
  readonly preferences: LocalShellSettings;
  /** Whoever answers a page asks here first. */
  readonly gate: PageGate;
  /** The desktop of everything that faces a page; `desktop` itself is for the shell's own cards. */
  readonly pageDesktop: PageDesktop;
  /** Judges what is browsed to inside the workspace. */
  readonly siteFilter: SiteFilter;
}

export async function openGround(ports: ShellPorts): Promise<ShellGround> {
  const [pageSession, preferences] = await Promise.all([
    openSessions(ports),
    openPreferences(ports),
  ]);
  const gate = createPageGate();
  const pageDesktop = openPageDesktop(ports, pageSession, gate);
  const siteFilter = openSiteFilter(pageDesktop);
  return Object.freeze({ ...ports, pageSession, preferences, gate, pageDesktop, siteFilter });
}

function openPageDesktop({ desktop, log }: ShellPorts, pageSession: Session, gate: PageGate) {
  const { application: app } = desktop;
  return createPageDesktop({
    stores: createSettingsStores({ folder: app.folder('userData'), packaged: app.packaged, log }),
    desktop,
    gate,
    pageSession,
    pageBridgeScript: join(desktop.application.resources, 'page-bridge.js'),
    // Nothing can ask the person yet, and without their word no program opens.
    askToOpenExternalAddress: async () => 'refuse',
    log,
  });
}

/** Each run begins with the stored policy alone: nothing of this computer stands above it. */
function openSiteFilter({ stores }: PageDesktop): SiteFilter {
  const siteFilter = createSiteFilter({ stores, categoryOf: getLocalUnsafeUrlCategory });
  siteFilter.setMachinePolicyOverride(null);
  return siteFilter;
}

function openPreferences({ desktop, profile, log }: ShellPorts): Promise<LocalShellSettings> {
  const { application: app } = desktop;
  return openLocalShellSettings({
    file: localDataFolders(profile.userData, app.platform).shellPreferences,
    fallbackLanguage: shellLanguageFrom(app.languages()),
    log,
  });
}
