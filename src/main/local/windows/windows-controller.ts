import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Desktop } from '../../../platform/desktop.ts';
import type { Session } from '../../../platform/sessions.ts';
import {
  type LocalWindowView,
  WINDOW_ACTIONS,
  WINDOW_CHANNEL_PREFIX,
  WINDOW_EMPTIED_CHANNEL,
  WINDOW_KEY_SHOWN_CHANNEL,
  WINDOW_VIEW_CHANNEL,
  type WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { LockCause } from '../access/access-snapshot.ts';
import type { ApplicationState } from '../application/application-state.ts';
import type { LocalApplication } from '../application/local-application.ts';
import {
  mainWindowShouldShow,
  openingWorkspaceView,
  pageUnavailableView,
  viewFor,
} from '../cards/local-window-view.ts';
import { overCancelAction, overView } from '../cards/view-decorations.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import { backupFlows } from '../menus/backup-flows.ts';
import type { PageDesktop } from '../shell-profile/doors/page-desktop.ts';
import { createMainWindowLook } from '../shell-profile/main-window-look.ts';
import type { PageGate } from '../shell-profile/page-gate.ts';
import { createMainWindow } from './main-window.ts';
import { createShellWindow } from './shell-window.ts';
import { REFUSED, windowActions } from './window-actions.ts';
import { takePlaceOf } from './window-placement.ts';

export interface WindowsControllerOptions {
  readonly application: LocalApplication;
  readonly desktop: Pick<Desktop, 'application' | 'windows' | 'sessions' | 'channels' | 'dialogs'>;
  /** In which the workspace's window is made. */
  readonly pageDesktop: Pick<PageDesktop, 'windows' | 'displays' | 'stores'>;
  readonly config: Pick<LocalConfiguration, 'layout' | 'development'>;
  readonly gate: Pick<PageGate, 'beginLockPhaseZero' | 'lockUnderWay' | 'pageWindowMayBeMade'>;
  /** The session of the workspace's own pages. */
  readonly pageSession: Session;
  /** In which language the workspace's pages are written; the shell's own when absent. */
  readonly pageLanguage?: (() => InterfaceLanguage) | undefined;
  /** Started with the computer: no window comes up by itself. */
  readonly startHidden?: boolean | undefined;
  readonly clock?: Clock | undefined;
  readonly log: Log;
}

export type WindowsController = ReturnType<typeof createWindowsController>;

/** Shown even when the program was started with the computer. */
const SHOWN_WHEN_STARTED_HIDDEN: readonly WindowScreen[] = ['unavailable'];

/** Draws the application's state into the shell's window and the window of the open workspace. */
export function createWindowsController(options: WindowsControllerOptions) {
  const { application, desktop, pageDesktop, config, gate, pageSession, log } = options;
  const { clock = systemClock } = options;
  const look = createMainWindowLook(pageDesktop);
  let isQuiet = options.startHidden === true;
  let isQuitting = false;
  let programs: string | undefined;

  const shell = createShellWindow({
    desktop,
    config,
    look,
    onCloseAsked: cardClosedByPerson,
    clock,
  });
  const main = createMainWindow({
    desktop: pageDesktop,
    look,
    session: pageSession,
    language: options.pageLanguage ?? (() => application.current().language),
    cardWindow: shell.live,
    mayBeMade: gate.pageWindowMayBeMade,
    onChange() {
      render(application.current());
      // The workspace that has just come up would lie over a card that waits for the person.
      if (shell.currentView()) shell.bringForward();
    },
    onVisibilityChange: application.windowChanged,
    onSignedOut: () => void application.lockBecauseThePageSignedOut(),
    // Nothing could bring a hidden window back yet, so closing it closes the workspace.
    onClosedByPerson: () => void application.lockNow(),
    clock,
    log,
  });

  function render(state: ApplicationState) {
    // A window that comes up now would hold the quit up.
    if (isQuitting) return;
    const isOpen = mainWindowShouldShow(state);
    // The lock has taken the workspace away already, and its own state is still to come.
    if (isOpen && gate.lockUnderWay()) return;
    const pageFailed = isOpen && main.hasFailed();
    const recovered = programs === 'recovering' && state.supervisor?.phase === 'running';
    programs = state.supervisor?.phase;

    if (isOpen && !pageFailed) main.show();
    else main.hide();
    if (isOpen && recovered) main.reload();

    const card = viewFor(state);
    if (card) draw(card);
    else if (pageFailed) draw(pageUnavailableView(state));
    else if (isOpen && main.isOnItsWay()) draw(openingWorkspaceView(state));
    else shell.hide();
  }

  function draw(card: LocalWindowView) {
    const before = shell.currentView()?.screen;
    const workspace = main.live();
    // A window cannot stand above one that is hidden.
    const parent = workspace?.isVisible() ? workspace : null;
    shell.draw(parent ? overView(card) : card);
    const window = shell.ensure();
    if (window.parent() !== parent) window.setParent(parent);
    if (workspace && !window.isVisible()) takePlaceOf(window, workspace);
    if (isQuiet && !SHOWN_WHEN_STARTED_HIDDEN.includes(card.screen)) return;
    isQuiet = false;
    // The same card drawn again, as at every step of a backup, must not take the focus again.
    if (card.screen !== before || !window.isVisible()) shell.bringForward();
  }

  /**
   * A card goes by its own way out. One that has none stays above the open workspace; elsewhere
   * there is nothing behind it, so the person means the program.
   */
  function cardClosedByPerson() {
    const view = shell.currentView();
    if (!view || view.screen === 'removing-workspace') return;
    const wayOut = overCancelAction(overView(view));
    if (wayOut) void act(wayOut, []);
    else if (!view.over) application.quit();
  }

  /** The card's window takes the place of the workspace before its page goes. */
  function coverWorkspace() {
    const window = main.live();
    if (!window?.isVisible()) return;
    isQuiet = false;
    shell.draw(null);
    const card = shell.ensure();
    card.setParent(null);
    takePlaceOf(card, window);
    shell.bringForward();
  }

  function closeWorkspace(cause: LockCause) {
    if (cause === 'lock') coverWorkspace();
    main.close();
  }

  const act = windowActions({
    application,
    backups: backupFlows({ application, desktop }),
    view: shell.currentView,
    isKeyOnScreen: shell.isKeyOnScreen,
    reloadWorkspacePage() {
      main.reload();
      render(application.current());
    },
  });

  const answerView =
    (tell: (token: unknown) => void) =>
    (event: ChannelEvent, ...values: unknown[]) => {
      if (!shell.isSender(event)) return null;
      if (values.length === 1) tell(values[0]);
      return shell.currentView();
    };
  const { channels } = desktop;
  const removals = [
    channels.handle(WINDOW_VIEW_CHANNEL, answerView(shell.releaseKey)),
    channels.handle(WINDOW_KEY_SHOWN_CHANNEL, answerView(shell.keyDrawn)),
    channels.on(WINDOW_EMPTIED_CHANNEL, shell.emptied),
    ...WINDOW_ACTIONS.map(action =>
      channels.handle(WINDOW_CHANNEL_PREFIX + action, (event, ...values) =>
        shell.isSender(event) ? act(action, values) : REFUSED,
      ),
    ),
    application.pageGate().onLockStarted(closeWorkspace),
    application.onState(render),
  ];
  render(application.current());

  function letClose(allowed: boolean) {
    isQuitting = allowed;
    shell.letClose(allowed);
    main.letClose(allowed);
  }

  return Object.freeze({
    /** The person asks for the program again: by its icon, or by starting it once more. */
    bringToFront() {
      isQuiet = false;
      const workspace = main.live();
      if (shell.currentView()) shell.bringForward();
      else if (workspace) {
        workspace.show();
        workspace.focus();
      }
    },
    /** Whether the workspace is on the screen and not minimized. */
    windowShown() {
      const window = main.live();
      return window?.isVisible() === true && !window.isMinimized();
    },
    /** The window of the open workspace, while there is one. */
    mainWindow: main.live,
    /** A lock is near: the workspace is out of sight, and its page has kept everything. */
    async beforeLock() {
      gate.beginLockPhaseZero();
      coverWorkspace();
      await main.leave();
    },
    /** The workspace goes out of sight, and its page keeps everything. */
    leaveWorkspace: main.leave,
    /** Before a backup, a restore or a removal. */
    async closePageWindows() {
      await main.leave();
      main.close();
    },
    /** A quit began: the windows may close. */
    releaseForQuit() {
      letClose(true);
      main.hide();
    },
    /** The quit was called off. */
    holdAfterCancelledQuit() {
      letClose(false);
      render(application.current());
    },
    /** From now on no card is drawn and none is answered. */
    dispose() {
      for (const remove of removals) remove();
    },
  });
}
