import { UI } from '../../../shared/texts/window-texts.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { backupFlows } from '../menus/backup-flows.ts';
import { drawnMenu } from '../menus/drawn-menu.ts';
import { failureSeen, watchFailedStart } from '../quit/failed-start/failed-start-watch.ts';
import { failureSentence, showStartFailure } from '../quit/failed-start/start-failure-box.ts';
import { personsQuit } from '../quit/persons-quit.ts';
import type { UpdatesHere } from '../updates/updates-here.ts';
import { comingForward } from './coming-forward.ts';
import { composeAccountScreens } from './compose-account-screens.ts';
import { composeApplication } from './compose-application.ts';
import { composeDesktopShell } from './compose-desktop-shell.ts';
import { composePageCalls } from './compose-page-calls.ts';
import { composeSettings } from './compose-settings.ts';
import { openTray, type ProgramTray } from './compose-tray.ts';
import { startLocalSelfUpdate, updateAtStart, updatesOfRun } from './compose-updates.ts';
import { composeWindows } from './compose-windows.ts';
import { type FirstCard, openFirstCard } from './first-card.ts';
import { packageIsWhole } from './package-at-start.ts';
import { personNotices } from './person-notices.ts';
import { openGround, type ProgramGround, type ProgramPorts } from './program-ground.ts';

/**
 * Shows the first card, and puts the program together behind it. Null: this start ends before there
 * was anything to start, for the person closed it, its files are damaged or a newer version takes
 * its place.
 */
export async function composeProgram(ports: ProgramPorts): Promise<LocalApplication | null> {
  // The ground needs no window, and is laid while they get ready; only their language waits for it.
  const [ground] = await Promise.all([openGround(ports), ports.desktop.application.whenReady()]);
  const firstCard = openFirstCard(ground);
  await firstCard.drawn();
  if (firstCard.closedByPerson()) return null;
  const tray = openTray(ground, firstCard);
  const updates = updatesOfRun(ground);
  const update = updates && updateAtStart(ground, updates, firstCard);
  const makeWay = () => {
    ports.desktop.application.exit(0);
    return null;
  };
  // First, since it replaces the very package that is looked at next.
  if (await update?.isUnderWay()) return makeWay();
  if (!(await packageIsWhole(ground, firstCard))) return null;
  if (await update?.install()) return makeWay();
  if (firstCard.closedByPerson()) return null;
  try {
    return composeComponents(ground, { firstCard, tray, updates });
  } catch (error) {
    // Nothing would draw it any more, and what failed is told in a box.
    firstCard.close();
    throw error;
  }
}

/**
 * A builder for each component, which takes those that stand before it. What a component needs of a
 * later one it is given as a question to ask once both run: all is made in one go, so that nothing
 * can ask too early.
 */
function composeComponents(
  ground: ProgramGround,
  {
    firstCard,
    tray,
    updates,
  }: {
    readonly firstCard: FirstCard;
    readonly tray: ProgramTray;
    readonly updates: UpdatesHere | null;
  },
): LocalApplication {
  const { desktop, preferences, gate, quitRoad, log } = ground;

  const application = composeApplication(ground, {
    shell: () => shell,
    notices: () => notices,
    confirmDisconnect: mayDisconnect,
    // No card waits for what the person answers.
    quit: () => void quit(),
  });
  const language = () => application.current().language;
  /** The person is asked before this computer leaves the account, which also locks the workspace. */
  async function mayDisconnect() {
    const question = {
      title: UI.disconnectTitle[language()],
      message: UI.disconnectBody[language()],
      detail: null,
      yes: UI.disconnectButton[language()],
      no: UI.cancel[language()],
    };
    const agrees = await windows.ask(question, gate.localMessageBoxSignal());
    return agrees && mainWindow.confirmCloseOrQuit('sign-out');
  }
  gate.installLocalPageGate(application.pageGate());

  const settings = composeSettings(ground, application, () => menu);
  const { shell, pageDesktop } = composeDesktopShell(ground, {
    application,
    settings,
    windows: () => windows,
  });
  const { mainWindowPort: mainWindow, idleLock } = shell;
  const quit = personsQuit({ ...quitRoad, question: mainWindow });
  const forward = comingForward({ application, shell, windows: () => windows });
  const notices = personNotices({ desktop, preferences, language, ...forward, log });
  const backups = backupFlows({
    application,
    desktop,
    lockSignal: gate.localMessageBoxSignal,
    windowInSight: () =>
      [mainWindow.native(), windows.cover.window()].find(window => window?.isVisible()) ??
      undefined,
  });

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
    notices,
  });
  quitRoad.bringForwardBy(forward.bringToFront);

  const asked = { application, backups, settings, openAccount: forward.openAccount, quit };
  const removePageCalls = composePageCalls(ground, { ...asked, shell, pageDesktop });
  const menu = drawnMenu({
    menus: desktop.menus,
    options: {
      ...asked,
      platform: desktop.application.platform,
      language,
      covered: idleLock.covered,
      removal: application.removalOffered()
        ? { available: application.removalAvailable, open: application.openRemoval }
        : undefined,
    },
  });
  application.onState(menu.render);
  idleLock.onChange(menu.render);
  const selfUpdate =
    updates && startLocalSelfUpdate(ground, updates, { application, idleLock, ...forward, quit });
  // From now on every quit stops all that runs, and asks the windows of both sides.
  quitRoad.bind({
    application,
    stores: ground.stores,
    lostWindows: ground.lostWindows,
    updates: selfUpdate?.quitting,
    windows: {
      mainWindow: mainWindow.native,
      releaseForQuit: windows.releaseForQuit,
      holdAfterCancelledQuit() {
        windows.holdAfterCancelledQuit();
        shell.comeBack();
      },
      leaveWorkspace: shell.leave,
      approveQuit: shell.approveQuit,
      dispose() {
        removePageCalls();
        windows.dispose();
        shell.dispose();
      },
    },
  });
  tray.serve({ application, ...forward, quit, selfUpdate });
  // Told in a box when no window tells of it.
  watchFailedStart({
    state: application.current,
    onState: application.onState,
    failureShown: () => failureSeen(windows.currentView(), windows.cover.window()),
    show(code) {
      const sentence = failureSentence(code, language(), application.current());
      return showStartFailure(desktop, { sentence, language: language() });
    },
    end: quitRoad.endFailedStart,
    log,
  });
  menu.render();
  return application;
}
