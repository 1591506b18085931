import { guarded, guardedAsync } from '../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import { singleFlight } from '../../shared/queues.ts';
import { systemClock } from '../../shared/timers.ts';
import { clearOwnClipboardWrite } from '../devices/clipboard/own-clipboard.ts';
import { setupNotifications } from '../devices/notifications/setup-notifications.ts';
import { setupLocalPowerService } from '../devices/power-service.ts';
import { sessionDownloads } from '../files/downloads/session-downloads.ts';
import { createCoverMedia } from '../idle-lock/cover-media.ts';
import { createIdleLockHold } from '../idle-lock/idle-lock-hold.ts';
import type { PageOperation } from '../local/application/application-options.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';
import { borderlessMode } from '../utils/window-place.ts';
import type { DesktopShellOptions } from './desktop-shell-ports.ts';
import { setLanguageCookie } from './language-cookie.ts';
import { leavingQuestion } from './leaving-question.ts';
import { mainWindowPort } from './main-window-port.ts';
import { mainWindowShowing } from './main-window-showing.ts';
import { pageTeardown } from './page-teardown.ts';
import { pageWindowRegistry } from './page-window-registry.ts';
import { windowHolds } from './window-holds.ts';
import type { ShellWindowHooks } from './window-ports.ts';

export type LocalDesktopShell = ReturnType<typeof createLocalDesktopShell>;

/**
 * Everything that faces the workspace's pages, put together once for the run. The cards' side comes
 * later, by `attachShellWindow`; until then nothing of it is shown.
 */
export function createLocalDesktopShell(options: DesktopShellOptions) {
  const { application, desktop, mainWindow, gate, pageSession, log } = options;
  const { preferences, language } = options;
  const { clock = systemClock } = options;
  const { presence, notifications } = desktop;
  const fullScreen = borderlessMode(desktop.application.platform, clock);
  const ground = { desktop, gate, pageSession, clock, log };
  let cards: ShellWindowHooks | null = null;
  const shellWindow = () => cards;
  const closedForOperation = () => teardown.closedForOperation();

  const registry = pageWindowRegistry({
    desktop,
    mainWindow,
    gate,
    onMainWindowChange: application.windowChanged,
    onHiddenForCover: window => idleLock.windowMadeWhileCovered(window, { show: true }),
    log,
  });
  // Before the modules, which may open sessions of their own.
  const downloads = sessionDownloads({
    ...ground,
    closedForOperation,
    dialogTitle: options.downloadDialogTitle,
  });
  const media = createCoverMedia({ gate, log });
  desktop.sessions.on('created', media.gateSession);

  const moduleGround: PageModuleGround = {
    ...ground,
    siteFilter: options.siteFilter,
    workspacePage: mainWindow,
  };
  const workGuard = options.makeWorkGuard(moduleGround);
  const modules = options.pageModules(moduleGround);
  const showShellWindow = () => shellWindow()?.showShellWindow();
  const shownNotifications = setupNotifications({
    ...moduleGround,
    showShellWindow,
    isDNDEnabled: options.isDNDEnabled,
  });
  const power = setupLocalPowerService(moduleGround);

  const languages = [preferences.pageLanguage, preferences.shellLanguage, language];
  let spokenInPage: InterfaceLanguage | undefined;
  const showing = mainWindowShowing({
    ...ground,
    mainWindow,
    fullScreen,
    shellWindow,
    closedForOperation,
    async setLanguage() {
      spokenInPage = await setLanguageCookie({ pageSession, languages, clock, log });
    },
    workGuard,
    recording: () => idleLock,
  });
  const holds = windowHolds({
    gate,
    overWindow: () => shellWindow()?.overWindow() ?? null,
    mainWindow: mainWindow.getMainWindow,
    log,
  });

  /** What a lock and a cover take away alike. */
  const takenAway = {
    withdrawNotifications() {
      shownNotifications.withdrawShownNotifications();
      desktop.application.setBadge(0);
      mainWindow.setCallAttention(false);
    },
    releasePageKeepAwake: power.releaseKeepAwake,
    clearOwnClipboard() {
      desktop.clipboard.forgetMarked();
      void guardedAsync(log, 'local-shell clipboard', () => clearOwnClipboardWrite(desktop, gate));
    },
  };
  const teardown = pageTeardown({
    ...ground,
    ...takenAway,
    mainWindow,
    registry,
    showing,
    holds,
    fullScreen,
    downloads,
    modules,
    workGuard,
    shellWindow,
    idleLock: () => idleLock,
  });

  const idleLock = createIdleLockHold({
    ...ground,
    ...options.cover,
    ...takenAway,
    language,
    idleSeconds: presence.idleSeconds,
    limitSeconds: () => (preferences.idleLockMinutes() ?? 0) * 60 || null,
    keepComputerAwake: () => presence.keepAwake('computer'),
    createNotification: notifications.create,
    remember: shownNotifications.rememberShownNotification,
    pageWindows: registry.pageWindows,
    otherWindows: registry.otherWindows,
    mainWindow: mainWindow.getMainWindow,
    allPages: desktop.pages.all,
    inCall: media.inCall,
    placement: teardown.placement,
    card: () => shellWindow()?.cover ?? null,
    bringCard: showShellWindow,
    itemZero: teardown.clearTheWay,
    refusePickerAndApprovals: teardown.refuseWaiting,
    abortMessageBoxes: gate.abortLocalMessageBoxes,
    askToPreserve: (page, deadlineAt) => workGuard.keepWork([page], deadlineAt),
    lock: application.lockNow,
  });
  desktop.pages.on('created', page => {
    if (gate.coverModeActive()) idleLock.pageMadeWhileCovered(page);
  });
  application.pageGate().onLockStarted(teardown.lockStarted);

  const { questions } = options;
  const question = leavingQuestion({
    ...{ gate, idleLock, questions, workGuard, log },
    keepWork: teardown.keepWork,
    leave: teardown.leave,
    losesTyped: teardown.losesTyped,
    putCardAway: () => shellWindow()?.putCardAway(),
    // Else a PIN is typed, on a card that the person can put away.
    isKeyShown: () => gate.secretEntryHeld() && shellWindow()?.overWindow() === null,
    lock: application.lockNow,
  });
  workGuard.quitAsksFirst(() => question.confirm('quit'));
  /** False: the person wants to stay on the page as it is. */
  async function reloadPage(): Promise<boolean> {
    const page = mainWindow.getMainWindow()?.page;
    if (!page) return true;
    const hasWork = mainWindow.isMainWindowReady();
    const leave = hasWork ? await question.confirmReload(page) : workGuard.leaveAtOnce();
    if (leave) await showing.reload({ leave });
    return leave !== null || page.isDestroyed() || gate.lockInProgress();
  }
  mainWindow.onReloadWanted(() => void reloadPage());
  /** One after the other, so that the person has one question at a time; whichever they stay on stays. */
  async function reloadFurtherPages() {
    const mayGo = () => !gate.coverModeActive() && !gate.lockInProgress();
    for (const window of registry.pageWindows()) {
      if (window === mainWindow.getMainWindow() || !mayGo()) continue;
      const leave = await workGuard.confirmReload(window.page);
      if (leave && registry.stays(window) && mayGo()) window.page.reload();
    }
  }
  return Object.freeze({
    mainWindowPort: mainWindowPort({
      gate,
      mainWindow,
      showing,
      holds,
      teardown,
      question,
      fullScreen,
    }),
    /** The first phase of a lock that has time: the pages keep their work. */
    beforeLock: teardown.beforeLock,
    /**
     * Before an operation that needs the pages gone: answers how to close them, after which none comes
     * back by itself. Null: the person would lose something, and stays.
     */
    async askToClosePages(operation: PageOperation) {
      // Nothing of it will be left, as the person has said.
      const mayClose = operation === 'removal' || (await question.confirm(operation));
      return mayClose ? teardown.closePageWindows : null;
    },
    /** The program ends: the pages go out of sight and keep their work; later calls wait for the same. */
    leave: teardown.leave,
    /** It does not end after all: the pages beside the workspace are seen again. */
    comeBack() {
      workGuard.withdrawApproval();
      teardown.comeBack();
    },
    /**
     * Loads the workspace's page anew if it speaks another language than the person chose, once no card
     * lies above it: the person is asked first where something would be lost.
     */
    followLanguage: singleFlight(async () => {
      await holds.free();
      const wanted = preferences.pageLanguage();
      // A lock ends the card too, and its pages are not to ask the person anything.
      if (wanted === spokenInPage || gate.lockInProgress()) return;
      if (workGuard.hasOpenEditors()) {
        // They are asked in the language that stays if they go on with a document.
        await application.followPageLanguage(spokenInPage);
        if (!(await workGuard.closeEditors())) return;
        await application.followPageLanguage(wanted);
      }
      // The new page opens them again.
      if (await reloadPage()) void reloadFurtherPages();
      // Else the cards would speak another language than the page until the next lock.
      else await application.followPageLanguage(spokenInPage);
    }),
    /** What the browsers inside the workspace show goes, as before their data is cleared. */
    closeBrowserViews: teardown.closeViews,
    /** A quit that nobody can refuse goes past the pages. */
    approveQuit: workGuard.approveQuit,
    /** The cards' side, once it exists; only the first counts. */
    attachShellWindow(hooks: ShellWindowHooks) {
      cards ??= hooks;
    },
    /** Keeps a lock from cutting a recording. */
    idleLock,
    /** Nothing faces a page any more. */
    dispose() {
      const step = (name: string, run: () => void) => guarded(log, `local-shell ${name}`, run);
      step('hand-off', showing.endHandOff);
      step('idle-lock hold', idleLock.dispose);
      for (const module of modules) step(module.name, () => module.dispose?.());
    },
  });
}
