import type { Desktop } from '../../../platform/desktop.ts';
import type { Session } from '../../../platform/sessions.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { localDataFolders } from '../configuration/folders.ts';
import type { LocalFront } from '../front/local-front.ts';
import {
  type LocalShellSettings,
  openLocalShellSettings,
} from '../preferences/local-shell-settings.ts';
import type { QuitRoad } from '../quit/quit-road.ts';
import { createPageGate, type PageGate } from '../shell-profile/page-gate.ts';
import { shellLanguageFrom } from '../texts/shell-language.ts';
import { composeApplication } from './compose-application.ts';
import { composeWindows } from './compose-windows.ts';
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

/** What every component may use. */
export interface ShellGround extends ShellPorts {
  /** The session of the workspace's own pages. */
  readonly pageSession: Session;
  readonly preferences: LocalShellSettings;
  /** Whoever answers a page asks here first. */
  readonly gate: PageGate;
}

/**
 * Puts the running program together: a builder for each component, which takes those that stand
 * before it. What a component needs of a later one it is given as a question to ask once both run.
 */
export async function composeShell(ports: ShellPorts): Promise<LocalApplication> {
  const [pageSession, preferences] = await Promise.all([
    openSessions(ports),
    openPreferences(ports),
  ]);
  const ground: ShellGround = { ...ports, pageSession, preferences, gate: createPageGate() };

  const application = composeApplication(ground, { windows: () => windows });
  ground.gate.installLocalPageGate(application.pageGate());
  const windows = composeWindows(ground, { application });
  ports.quitRoad.bind(application, windows);
  return application;
}

function openPreferences({ desktop, profile, log }: ShellPorts): Promise<LocalShellSettings> {
  const { application: app } = desktop;
  return openLocalShellSettings({
    file: localDataFolders(profile.userData, app.platform).shellPreferences,
    fallbackLanguage: shellLanguageFrom(app.languages()),
    log,
  });
}
