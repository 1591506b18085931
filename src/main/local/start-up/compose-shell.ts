/*
 * Starts the program in two stages: a first card that the person sees early, and behind it the
 * components, made in one synchronous pass. Several components need each other, so an early one
 * gets functions that read the later one when called, and the order of the constants decides what
 * may be read directly. The last steps bind the quit road, the tray and the watch for a failed
 * start to what was made. The menu is rendered only then, and the application is handed back.
 */
import type { LocalApplication } from '../application/local-application.ts';
import { buildLine } from '../build/this-build.ts';
import { backupFlows } from '../menus/backup-flows.ts';
import type { LockWhenIdle } from '../page-bridge/local-shell-ports.ts';
import { IDLE_LOCK_MINUTES_CHOICES } from '../preferences/local-shell-settings.ts';
import { personsQuit } from '../quit/persons-quit.ts';
import type { QuittingWindows } from '../quit/quit-road.ts';
import type { LocalDesktopShell } from '../shell-profile/desktop-shell/desktop-shell-ports.ts';
import type { IdleLockHold } from '../shell-profile/idle-lock/idle-lock-ports.ts';
import { shellLanguageFrom } from '../texts/shell-language.ts';
import type { WindowsController } from '../windows/controller-ports.ts';
import { composeAccountScreens } from './compose-account-screens.ts';
import { composeApplication } from './compose-application.ts';
import { composeDesktopShell } from './compose-desktop-shell.ts';
import { composeLoginItem } from './compose-login-item.ts';
import { composeMenu } from './compose-menu.ts';
import { composePageCalls } from './compose-page-calls.ts';
import { composeTray } from './compose-tray.ts';
import { composeWindows } from './compose-windows.ts';
import { mayDisconnect } from './disconnect-question.ts';
import { failureSeen, watchFailedStart } from './failed-start/failed-start-watch.ts';
import { showStartFailure } from './failed-start/start-failure-box.ts';
import { type FirstCard, openFirstCard } from './first-card.ts';
import { personNotices } from './person-notices.ts';
import { openGround, type ShellGround, type ShellPorts } from './shell-ground.ts';

/**
 * Shows the first card, and puts the program together behind it. Null: the person closed the
 * program before there was anything to start.
 */
export async function composeShell(ports: ShellPorts): Promise<LocalApplication | null> {
  const { desktop, config, quitRoad, log } = ports;
  // The ground needs no window, and is laid while they get ready.
  const [, ground] = await Promise.all([desktop.application.whenReady(), openGround(ports)]);
  const { preferences } = ground;
  const system = shellLanguageFrom(desktop.application.languages());
  const firstCard = openFirstCard(ground, {
    // The configured language wins, then the one the person chose before, then the system's. With
    // none configured and none recorded, a German system gives a German card if that language is
    // offered. It is a function, so a choice recorded meanwhile counts at the next call.
    current: () => config.language ?? preferences.shellLanguage() ?? system,
    choose: language => void preferences.recordShellLanguage(language),
  });
  const made = buildLine(ground.build);
  if (made !== null) log(made);
  // Until the windows exist, a wish to bring the program forward goes to the card. The composed
  // program puts its own function in this place later.
  quitRoad.bringForwardBy(firstCard.forward);
  await firstCard.drawn();
  // The person can close the card while it is being drawn, so this is asked after the wait and
  // before any component is made.
  if (firstCard.closedByPerson()) return null;
  try {
    // This call is synchronous, so whatever a builder throws lands in the catch below. Were it
    // ever made async, it would need an await here, or the card would stay open after a failure.
    return composeProgram(ground, firstCard);
  } catch (error) {
    // Nothing would draw it any more, and what failed is told in a box.
    firstCard.close();
    throw error;
  }
}

/**
 * A builder for each component, which takes those that stand before it. What a component needs of a
 * later one it is given as a question to ask once both run.
 */
function composeProgram(ground: ShellGround, firstCard: FirstCard): LocalApplication {
  const { desktop, preferences, gate, quitRoad, log } = ground;

  // The shell, the notices, the windows and the quit are constants declared further down. Reading
  // one of them directly at this point would throw a ReferenceError, so each is wrapped in a
  // function that runs only after this pass.
  const application = composeApplication(ground, {
    shell: () => shell,
    notices: () => notices,
    confirmDisconnect: () => mayDisconnect({ windows, mainWindow, gate, language: language() }),
    quit: () => quit(),
  });
  const language = () => application.current().language;
  // The gate gets the application's page gate before the desktop shell is composed.
  gate.installLocalPageGate(application.pageGate());

  const loginItem = composeLoginItem(ground, { changed: () => menu.redraw() });
  const lockWhenIdle: LockWhenIdle = Object.freeze({
    choices: IDLE_LOCK_MINUTES_CHOICES,
    current: preferences.idleLockMinutes,
    async choose(minutes: number | null) {
      // The choice is recorded before the menu is drawn again, so the menu shows what was kept. If
      // recording fails, the promise rejects and the menu is left as it was.
      await preferences.recordIdleLockMinutes(minutes);
      menu.render();
    },
  });
  const { shell, pageDesktop } = composeDesktopShell(ground, {
    application,
    loginItem,
    // The account screens and the shell need the windows, and the windows need both of them. The
    // circle is broken here: the windows take the finished objects, while the others take a
    // function.
    windows: () => windows,
  });
  const { mainWindowPort: mainWindow, idleLock } = shell;
  const quit = personsQuit({ ...quitRoad, question: mainWindow });
  const notices = personNotices({ desktop, preferences, language, showAccount, log });
  const backups = backupFlows({ application, desktop });

  const accountScreens = composeAccountScreens(ground, {
    application,
    shell,
    pageDesktop,
    windows: () => windows,
  });
  const windows = composeWindows(ground, {
    firstCard,
    application,
    shell,
    accountScreens,
    backups,
    tellStillRunning: notices.tellStillRunning,
  });
  sayWhatBecameOfRecordings(application, idleLock);
  // openAccount is a function declaration and can therefore be passed on above its own line. What
  // it reads, such as isInFront, has its value by the time somebody calls it.
  const asked = { application, backups, lockWhenIdle, openAccount, quit };
  const removePageCalls = composePageCalls(ground, { ...asked, shell, pageDesktop });
  const menu = composeMenu(ground, { ...asked, idleLock, loginItem });

  // An open workspace under the idle lock's cover does not count as in front, so nothing below
  // shows the main window over the cover.
  const isInFront = () => application.workspaceOpen() && !idleLock.covered();
  function bringToFront() {
    windows.bringToFront();
    // There may be no window to bring forward yet.
    if (isInFront() && !mainWindow.windowShown()) mainWindow.show();
  }
  // Opens the account screens in whatever state the application is, and brings the windows forward
  // beforehand only if the workspace is open and uncovered.
  function openAccount() {
    if (isInFront()) bringToFront();
    return windows.openAccountScreens();
  }
  // Unlike openAccount, this brings the program forward in every state, but opens the account
  // screens only if the workspace is open. With a locked workspace the person just gets the window
  // that is there.
  function showAccount() {
    bringToFront();
    if (application.workspaceOpen()) windows.openAccountScreens();
  }

  // Takes the place of the first card's function, which served until here.
  quitRoad.bringForwardBy(bringToFront);
  quitRoad.bind(application, quittingWindows(shell, windows, removePageCalls), ground.stores);
  composeTray(ground, { application, isInFront, bringToFront, showAccount, quit });
  watchFailedStart({
    state: application.current,
    onState: application.onState,
    failureShown: () => failureSeen(windows.currentView(), windows.cover.window()),
    show: code =>
      showStartFailure(desktop, { code, language: language(), state: application.current() }),
    end: quitRoad.endFailedStart,
    log,
  });
  menu.render();
  return application;
}

/** What the quit asks of the windows of both sides. */
function quittingWindows(
  shell: LocalDesktopShell,
  windows: WindowsController,
  removePageCalls: () => void,
): QuittingWindows {
  return Object.freeze({
    mainWindow: shell.mainWindowPort.native,
    // Leaving the workspace is started here but not waited for. The road also has leaveWorkspace,
    // whose result it can wait for itself.
    releaseForQuit() {
      windows.releaseForQuit();
      void shell.leave();
    },
    holdAfterCancelledQuit: windows.holdAfterCancelledQuit,
    leaveWorkspace: shell.leave,
    approveQuit: shell.approveQuit,
    dispose() {
      removePageCalls();
      windows.dispose();
      shell.dispose();
    },
  });
}

/** A lock took the recording's window away, so the next unlock tells how it ended. */
function sayWhatBecameOfRecordings(application: LocalApplication, idleLock: IdleLockHold) {
  // Remembers the last state, so that only the step into unlocked counts. For the states locked,
  // unlocked, unlocked the notice is taken once, at the second; after another lock the next unlock
  // takes one again.
  let wasUnlocked = false;
  application.onState(({ access }) => {
    const isUnlocked = access?.state === 'unlocked';
    const notice = isUnlocked && !wasUnlocked ? idleLock.takeRecordingNotice() : null;
    // Set before the notice is shown. Should showing it bring a new state at once, the inner call
    // finds the workspace already unlocked and takes nothing.
    wasUnlocked = isUnlocked;
    if (notice !== null) application.showRecordingNotice(notice);
  });
}
