/*
 * Assembles the shell around the workspace's pages, with the guarded desktop that those pages may
 * reach. Order matters: the page desktop comes first because almost everything after it is built
 * on it, then the session rules, the protections, the navigation and the main window, and last the
 * shell that ties them together. Several objects are shared on purpose, such as the editor
 * protection, the table of detached windows and the media access, so that separate parts judge by
 * the same state. The shell calls back for its work guard and page modules when it has a ground to
 * give them.
 */
import { join } from 'node:path';
import type { ChannelEvent } from '../../../platform/channels.ts';
import { fill } from '../../../shared/texts/text-record.ts';
import { UI, type UiKey } from '../../../shared/texts/window-texts.ts';
import { systemClock } from '../../../shared/timers.ts';
import type { RecordingQuestions } from '../../desktop-shell/desktop-shell-ports.ts';
import {
  createLocalDesktopShell,
  type LocalDesktopShell,
} from '../../desktop-shell/local-desktop-shell.ts';
import { createMediaAccess } from '../../devices/media/media-access.ts';
import { createSystemConsent } from '../../devices/media/system-consent.ts';
import { createDoNotDisturb } from '../../devices/notifications/do-not-disturb.ts';
import { openCoverMarker } from '../../idle-lock/cover-marker.ts';
import { createMainWindowMaker } from '../../main-window/main-window.ts';
import { offlinePageFile } from '../../main-window/page-recovery.ts';
import { createExternalAddressQuestion } from '../../outside-links/external-address-question.ts';
import { createPageDesktop, type PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { detachedTable } from '../../page-windows/detached-table.ts';
import { guardedWindows } from '../../page-windows/guarded-windows.ts';
import { ownBundle } from '../../utils/bundle-properties.ts';
import { isOwnPage } from '../../utils/own-page.ts';
import { configureLocalSpellCheck } from '../../web-safety/local-spell-check.ts';
import { createEditorProtection } from '../../work-guard/editor-protection.ts';
import { installOsSessionEndHandler } from '../../work-guard/session-end.ts';
import { createWorkGuard } from '../../work-guard/work-guard.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { createPageZoom } from '../preferences/page-zoom.ts';
import { createSessionFetch } from '../session/session-fetch.ts';
import { applyLocalPageSessionRules } from '../session/session-rules.ts';
import type { WindowsController } from '../windows/windows-controller.ts';
import { breakOffQuestion } from './break-off-question.ts';
import { composeBrowserViews } from './compose-browser-views.ts';
import { composeNavigation } from './compose-navigation.ts';
import { composePageModules } from './compose-page-modules.ts';
import type { Settings } from './compose-settings.ts';
import type { ProgramGround } from './program-ground.ts';

interface Others {
  readonly application: LocalApplication;
  readonly settings: Settings;
  readonly windows: () => WindowsController;
}

/** Everything that faces the workspace's pages, and the desktop that it may use. */
export function composeDesktopShell(
  ground: ProgramGround,
  { application, settings, windows }: Others,
): { readonly shell: LocalDesktopShell; readonly pageDesktop: PageDesktop } {
  const { desktop, config, gate, stores, look, pageSession, log } = ground;
  const { application: app } = desktop;
  // Read from the application at each call, so a change of language shows in the next text without
  // anything being rebuilt.
  const language = () => application.current().language;
  const say = (key: UiKey) => UI[key][language()];

  const detached = detachedTable();
  // mainWindow is a const declared further down. The arrow reads it when an event arrives; calling
  // this function before that declaration has run would throw.
  const isTrustedShellSender = (event: ChannelEvent) =>
    isOwnPage(mainWindow.getMainWindow(), event);
  const pageDesktop: PageDesktop = createPageDesktop({
    desktop,
    gate,
    callers: {
      workspace: isTrustedShellSender,
      // Panels may be called from detached windows too, while the workspace's callers are limited
      // to the main window's own page.
      panels: event => isTrustedShellSender(event) || detached.isTrustedDetachedSender(event),
    },
    stores,
    language,
    log,
    pageBridgeScript: join(app.resources, 'page-bridge.js'),
  });
  const externalAddress = createExternalAddressQuestion({ desktop: pageDesktop, gate, language });
  applyLocalPageSessionRules(pageSession, {
    development: config.development,
    offlinePage: offlinePageFile(app.resources),
    configureSpellCheck: session => configureLocalSpellCheck(session, app.platform),
  });

  const sessionEnd = installOsSessionEndHandler(pageDesktop, systemClock);
  // The condition is a function because both answers change during the run: the computer's session
  // may begin to end, or a removal may start, long after this line.
  const editorProtection = createEditorProtection(
    pageDesktop,
    () => sessionEnd.isOsSessionEnding() || application.removalUnderWay(),
  );
  const { officeLauncher, guardNavigation } = composeNavigation({
    desktop: pageDesktop,
    gate,
    editorProtection,
    externalAddress,
  });
  const pageZoom = createPageZoom({
    preferences: ground.preferences,
    gate,
    setLetters: app.setLetters,
  });
  const mainWindow = createMainWindowMaker({
    desktop: pageDesktop,
    look,
    editorProtection,
    zoom: pageZoom.kept,
  });
  // Registered before the shell is made, so that the page windows made from then on get their
  // navigation guarded.
  pageDesktop.made.onPageWindow(window => guardNavigation(window, mainWindow));

  const doNotDisturb = createDoNotDisturb();
  const bundle = ownBundle(app);
  const mediaAccess = createMediaAccess(pageDesktop, bundle);
  const makeViews = composeBrowserViews(ground, {
    editorProtection,
    officeLauncher,
    // The arguments change places: the guard takes the window first and the page inside it last,
    // while the views name the page first.
    followLinks: (page, host) => guardNavigation(host, mainWindow, page),
    systemConsent: createSystemConsent({ desktop: pageDesktop, access: mediaAccess }),
  });
  // One object for two sides: the modules that open further windows receive it, and so does the
  // work guard below. With two of them, the guard would not know of those windows.
  const guarded = guardedWindows(sessionEnd);
  // Undefined when nothing was prepared. The session fetch and the radio are both given the same
  // value and have to cope with that.
  const front = ground.prepared?.front;
  // All that the page modules need except the views, which cannot exist before the shell calls
  // pageModules.
  const modulePorts = {
    settings,
    detached,
    guarded,
    passesFor: ground.passesFor,
    bundle,
    mediaAccess,
    externalAddress,
    doNotDisturb,
    keepZoom: pageZoom.keep,
    front,
    radioTrust: ground.radioTrust,
    fetch: createSessionFetch(pageSession, front),
  };
  const shell = createLocalDesktopShell({
    application,
    gate,
    pageSession,
    language,
    log,
    desktop: pageDesktop,
    mainWindow,
    siteFilter: ground.siteFilter,
    isDNDEnabled: doNotDisturb.isDNDEnabled,
    preferences: ground.preferences,
    questions: recordingQuestions(say, windows, application),
    cover: {
      marker: openCoverMarker({ localFolder: ground.folders.local }),
      noticeWords: time => ({
        title: say('coverNoticeTitle'),
        body: fill(say('coverNoticeBody'), { time }),
      }),
      coverExtension: true,
    },
    downloadDialogTitle: () => say('downloadSaveTitle'),
    // The parameter hides the outer ground: here it is the shell's ground for the guard, not the
    // program's. The same holds for pageModules below.
    makeWorkGuard: ground => createWorkGuard(ground, { editorProtection, detached: guarded }),
    pageModules(ground) {
      // Made before the other modules, since some of them take the views as a port.
      const views = makeViews(ground);
      // The restored workspace has tabs of its own.
      application.onState(({ result }) => {
        // A restore that failed, or a result of another kind, leaves the typed pages alone.
        if (result?.ok && result.kind === 'restore') views.forgetTyped();
      });
      // The views lead the list, and the remaining makers are then called in the order of their
      // own list, each with the same ground.
      return [views, ...composePageModules({ ...modulePorts, views }).map(make => make(ground))];
    },
  });
  return { shell, pageDesktop };
}

/**
 * Holds keys of texts, not the texts, so the language is chosen when the question is asked. For
 * 'quit' the message is looked up under recordingQuitMessage and the button under
 * stopAndCloseKelvora. as const keeps the keys as literal types, which say needs to accept them.
 */
const RECORDING_WORDS = {
  close: { message: 'recordingCloseMessage', stop: 'stopAndClose' },
  quit: { message: 'recordingQuitMessage', stop: 'stopAndCloseKelvora' },
  'sign-out': { message: 'recordingSignOutMessage', stop: 'stopAndSignOut' },
  backup: { message: 'recordingBackupMessage', stop: 'stopAndBackUp' },
  restore: { message: 'recordingRestoreMessage', stop: 'stopAndRestore' },
  reload: { message: 'recordingReloadMessage', stop: 'stopAndReload' },
} as const;

function recordingQuestions(
  say: (key: UiKey) => string,
  windows: () => WindowsController,
  application: LocalApplication,
): RecordingQuestions {
  return {
    words(kind) {
      const { message, stop } = RECORDING_WORDS[kind];
      return { message: say(message), keep: say('keepRecording'), stop: say(stop) };
    },
    quitBreaksOff: losesTyped => breakOffQuestion(application, losesTyped),
    // Stopping is the yes and keeping the recording is the no. Swapping the two names would turn
    // the person's answer round.
    ask: ({ message, keep: no, stop: yes }, signal) =>
      windows().ask({ title: '', message, detail: null, yes, no }, signal),
    bringForward: () => void windows().bringQuestionForward(),
  };
}
