import { join } from 'node:path';
import { systemClock } from '../../../shared/timers.ts';
import type { ManagedViews } from '../../browser-views/managed-views.ts';
import { registerContextMenu } from '../../devices/context-menu.ts';
import { registerDisplayMediaPicker } from '../../devices/display-media-picker.ts';
import { registerMediaPermissionsIpc } from '../../devices/media-permissions.ts';
import { startMemoryMonitor } from '../../devices/memory-monitor.ts';
import { createTrayCounts, type TrayCounts } from '../../devices/tray-counts.ts';
import { registerCopyToThisComputerIpc } from '../../files/copying/copy-calls.ts';
import { registerFileIpc } from '../../files/file-calls.ts';
import { registerPrintCaptureIpc } from '../../files/paper/print-calls.ts';
import { registerScannerIpc } from '../../files/scanning/scan-calls.ts';
import { registerAccentIpc } from '../../ipc/accent.ts';
import { registerAppIdentityIpc } from '../../ipc/app-identity.ts';
import { registerBadgeIpc } from '../../ipc/badge.ts';
import { registerClipboardIpc } from '../../ipc/clipboard.ts';
import { registerDisplayScaleIpc } from '../../ipc/display-scale.ts';
import { createDoNotDisturb, type DoNotDisturb } from '../../ipc/do-not-disturb.ts';
import { registerExternalLinkIpc } from '../../ipc/external-links.ts';
import { registerShortcutsIpc } from '../../ipc/shortcuts.ts';
import {
  registerSpellcheckIpc,
  registerSystemIpc,
  registerThemeIpc,
} from '../../ipc/system-queries.ts';
import { createMainWindowMaker } from '../../main-window/main-window.ts';
import { offlinePageFile } from '../../main-window/page-recovery.ts';
import { type DetachedTable, detachedTable } from '../../page-windows/detached-table.ts';
import { setupDetachedHandlers } from '../../page-windows/detached-windows.ts';
import { setupPipHandlers } from '../../page-windows/pip-windows.ts';
import { setupPresentationHandlers } from '../../page-windows/presentation.ts';
import { registerWindowControlsIpc } from '../../page-windows/window-controls.ts';
import { type BundleProperties, ownBundle } from '../../utils/bundle-properties.ts';
import { createEditorProtection } from '../../work-guard/editor-protection.ts';
import { installOsSessionEndHandler } from '../../work-guard/session-end.ts';
import { createWorkGuard } from '../../work-guard/work-guard.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { localDataFolders } from '../configuration/folders.ts';
import { createPageZoom } from '../preferences/page-zoom.ts';
import { createSessionFetch, type SessionFetch } from '../session/session-fetch.ts';
import { applyLocalPageSessionRules } from '../session/session-rules.ts';
import { openCoverMarker } from '../shell-profile/capture/cover-marker.ts';
import type {
  LocalDesktopShell,
  RecordingQuestions,
} from '../shell-profile/desktop-shell/desktop-shell-ports.ts';
import { createExternalAddressQuestion } from '../shell-profile/desktop-shell/external-address-question.ts';
import { createLocalDesktopShell } from '../shell-profile/desktop-shell/local-desktop-shell.ts';
import type { PageModuleMaker } from '../shell-profile/desktop-shell/page-modules.ts';
import { createPageDesktop, type PageDesktop } from '../shell-profile/doors/page-desktop.ts';
import type { OfficeLauncher } from '../shell-profile/doors/program-launches.ts';
import { configureLocalSpellCheck } from '../shell-profile/local-spell-check.ts';
import { registerLocalAutoStartIpc } from '../shell-profile/login-item/auto-start-calls.ts';
import type { LoginItemOwner } from '../shell-profile/login-item/login-item-owner.ts';
import { registerLocalRefusals } from '../shell-profile/refused-calls/register-refusals.ts';
import { setupAutoUpdater } from '../shell-profile/refused-calls/update-stub.ts';
import { fill } from '../texts/text-record.ts';
import { UI, type UiKey } from '../texts/window-texts.ts';
import type { WindowsController } from '../windows/controller-ports.ts';
import { composeBrowserViews } from './compose-browser-views.ts';
import { composeNavigation } from './compose-navigation.ts';
import type { ShellGround } from './shell-ground.ts';

interface Others {
  readonly application: LocalApplication;
  readonly loginItem: LoginItemOwner;
  readonly windows: () => WindowsController;
}

/** Everything that faces the workspace's pages, and the desktop that it may use. */
export function composeDesktopShell(
  ground: ShellGround,
  { application, loginItem, windows }: Others,
): { readonly shell: LocalDesktopShell; readonly pageDesktop: PageDesktop } {
  const { desktop, config, profile, gate, stores, look, pageSession, log } = ground;
  const { application: app } = desktop;
  const language = () => application.current().language;
  const say = (key: UiKey) => UI[key][language()];

  const pageDesktop = createPageDesktop({
    desktop,
    gate,
    stores,
    pageSession,
    log,
    pageBridgeScript: join(app.resources, 'page-bridge.js'),
    // Whoever else asks is refused by the call itself.
    askToOpenExternalAddress: async (event, address) =>
      shell.isTrustedShellSender(event) ? outside.ask(event.sender, address) : 'not-asked',
  });
  const outside = createExternalAddressQuestion({ desktop: pageDesktop, gate, language });
  applyLocalPageSessionRules(pageSession, {
    development: config.development,
    offlinePage: offlinePageFile(app.resources),
    configureSpellCheck: session => configureLocalSpellCheck(session, app.platform),
    askExternalAddress: outside.ask,
  });

  const sessionEnd = installOsSessionEndHandler(pageDesktop, systemClock);
  const editorProtection = createEditorProtection(
    pageDesktop,
    () => sessionEnd.isOsSessionEnding() || application.removalUnderWay(),
  );
  const { officeLauncher, guardNavigation } = composeNavigation({
    desktop: pageDesktop,
    gate,
    editorProtection,
    externalAddress: outside,
  });
  const pageZoom = createPageZoom({ preferences: ground.preferences, gate });
  const mainWindow = createMainWindowMaker({
    desktop: pageDesktop,
    look,
    pageSession,
    editorProtection,
    guardNavigation,
    zoom: pageZoom.kept,
  });

  const trayCounts = createTrayCounts();
  const doNotDisturb = createDoNotDisturb();
  const makeViews = composeBrowserViews(ground, { editorProtection, officeLauncher });
  const detached = detachedTable();
  const modulePorts = {
    loginItem,
    detached,
    isOsSessionEnding: sessionEnd.isOsSessionEnding,
    passesFor: ground.passesFor,
    bundle: ownBundle(app),
    officeLauncher,
    trayCounts,
    doNotDisturb,
    keepZoom: pageZoom.keep,
    fetch: createSessionFetch(pageSession, ground.prepared?.front),
  };
  const shell = createLocalDesktopShell({
    application,
    detached,
    gate,
    pageSession,
    language,
    log,
    desktop: pageDesktop,
    mainWindow,
    siteFilter: ground.siteFilter,
    trayCounts,
    isDNDEnabled: doNotDisturb.isDNDEnabled,
    preferences: ground.preferences,
    questions: recordingQuestions(say, windows),
    cover: {
      marker: openCoverMarker({
        localFolder: localDataFolders(profile.userData, app.platform).local,
      }),
      noticeWords: time => ({
        title: say('coverNoticeTitle'),
        body: fill(say('coverNoticeBody'), { time }),
      }),
      coverExtension: true,
    },
    downloadDialogTitle: () => say('downloadSaveTitle'),
    makeWorkGuard: ground => createWorkGuard(ground, { editorProtection, detached }),
    pageModules(ground) {
      const views = makeViews(ground);
      return [views, ...pageModules({ ...modulePorts, views }).map(make => make(ground))];
    },
  });
  return { shell, pageDesktop };
}

interface PageModulePorts {
  readonly loginItem: LoginItemOwner;
  /** The pages from outside inside the workspace's own. */
  readonly views: ManagedViews;
  /** Asks the workspace's programs in the name of its pages. */
  readonly fetch: SessionFetch;
  readonly detached: DetachedTable;
  readonly isOsSessionEnding: () => boolean;
  readonly passesFor: NodeJS.Platform;
  readonly bundle: BundleProperties;
  readonly officeLauncher: OfficeLauncher;
  readonly trayCounts: TrayCounts;
  readonly doNotDisturb: DoNotDisturb;
  readonly keepZoom: (factor: number) => unknown;
}

/** Whoever answers further calls of the pages joins this list. */
function pageModules({
  loginItem,
  fetch,
  detached: table,
  passesFor,
  bundle,
  officeLauncher,
  trayCounts,
  doNotDisturb,
  keepZoom,
  ...ports
}: PageModulePorts): readonly PageModuleMaker[] {
  return [
    ground => registerLocalAutoStartIpc(ground, loginItem),
    ground => registerBadgeIpc(ground, trayCounts),
    registerWindowControlsIpc,
    ground => registerExternalLinkIpc(ground, officeLauncher),
    registerFileIpc,
    ground => registerCopyToThisComputerIpc(ground, fetch),
    registerClipboardIpc,
    registerThemeIpc,
    registerAccentIpc,
    registerSystemIpc,
    registerSpellcheckIpc,
    registerPrintCaptureIpc,
    ground => registerScannerIpc(ground, passesFor),
    doNotDisturb.registerDndIpc,
    ground => registerDisplayScaleIpc(ground, { ...ports, keepZoom }),
    setupPipHandlers,
    ground => setupDetachedHandlers(ground, { table, ...ports }),
    setupPresentationHandlers,
    ground => registerMediaPermissionsIpc(ground, bundle),
    ground => registerDisplayMediaPicker(ground, ports),
    ground => registerAppIdentityIpc(ground, bundle),
    registerLocalRefusals,
    setupAutoUpdater,
    registerContextMenu,
    registerShortcutsIpc,
    startMemoryMonitor,
  ];
}

const RECORDING_WORDS = {
  close: { message: 'recordingCloseMessage', stop: 'stopAndClose' },
  quit: { message: 'recordingQuitMessage', stop: 'stopAndCloseKelvora' },
  'sign-out': { message: 'recordingSignOutMessage', stop: 'stopAndSignOut' },
} as const;

function recordingQuestions(
  say: (key: UiKey) => string,
  windows: () => WindowsController,
): RecordingQuestions {
  return {
    words(kind) {
      const { message, stop } = RECORDING_WORDS[kind];
      return { message: say(message), keep: say('keepRecording'), stop: say(stop) };
    },
    ask: ({ message, keep: no, stop: yes }, signal) =>
      windows().ask({ title: '', message, detail: null, yes, no }, signal),
    bringForward: () => void windows().bringQuestionForward(),
  };
}
