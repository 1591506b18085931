/*
 * Makes the controller of the windows that show the shell's cards and ties it to the workspace's
 * window, the idle lock and the application. Each new state runs through one draw function, which
 * sets the desktop's language, renders the card and then lets the full screen follow. Closing the
 * main window is settled here as well: it is put away, or the workspace is locked after a
 * question. A return from the browser brings forward whichever window fits the state.
 */
import type { DesktopWords } from '../../../platform/protocol/records.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { LocalDesktopShell } from '../../desktop-shell/local-desktop-shell.ts';
import type { IdleLockHold } from '../../idle-lock/idle-lock-hold.ts';
import { setLoopbackReturnShell } from '../account/browser/return-shell.ts';
import type { AccountScreens } from '../account-screens/account-screens.ts';
import type { ApplicationState } from '../application/application-state.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { BackupFlows } from '../menus/backup-flows.ts';
import { bringWindowForward, returnTarget } from '../windows/local-shell-frame.ts';
import { createWindowsController, type WindowsController } from '../windows/windows-controller.ts';
import type { FirstCard } from './first-card.ts';
import type { PersonNotices } from './person-notices.ts';
import type { ProgramGround } from './program-ground.ts';

interface Others {
  readonly firstCard: FirstCard;
  readonly application: LocalApplication;
  readonly shell: LocalDesktopShell;
  readonly accountScreens: AccountScreens;
  readonly backups: BackupFlows;
  readonly notices: Pick<PersonNotices, 'tellStillRunning' | 'tellCardWaits'>;
}

/** The windows that show the shell's cards. */
export function composeWindows(
  { desktop, cards, gate, build, quitRoad }: ProgramGround,
  { firstCard, application, shell, accountScreens, backups, notices }: Others,
): WindowsController {
  const { platform, setLanguage } = desktop.application;
  const { maker, borderless, fullScreen } = cards;
  const { mainWindowPort: mainWindow, idleLock } = shell;
  /** Where no icon near the clock would bring them back, they keep their buttons in the taskbar. */
  async function closedWindows() {
    // If the question itself fails, an icon is assumed and the windows are hidden.
    const haveIcon = await desktop.trays.hasPlace().catch(() => true);
    return haveIcon ? 'hide' : 'minimize';
  }

  // There are three ways through. A window put away by hiding gets a notice that the program still
  // runs. One put away otherwise needs nothing more. If it was not put away, the person is asked,
  // and only a yes locks the workspace. With a recording and no icon the window is never put away,
  // so that last way is taken directly.
  async function closeMain() {
    // Nothing would show that it goes on recording; the lock's card, which comes instead, says so.
    const isUnseen = idleLock.recordingReported() && (await closedWindows()) === 'minimize';
    const putAway = isUnseen ? null : await controller.putMainAway();
    if (putAway === 'hide') notices.tellStillRunning();
    else if (putAway === null && (await mainWindow.confirmCloseOrQuit('close'))) {
      await application.lockNow();
      // The person has closed the window, whichever card is in it now.
      if (isUnseen && !idleLock.covered()) controller.cover.window()?.minimize();
    }
  }

  /** The workspace's window gets ready while the PIN is checked. */
  async function unlockFromCard(pin: string) {
    // The check is started but not yet awaited, so that the window can get ready in the same time.
    const unlocking = application.unlock(pin);
    const throwAway = mainWindow.getReady();
    await unlocking;
    // When the check ends without an open workspace, as after a wrong PIN, the window made ready
    // is thrown away again.
    if (!application.workspaceOpen()) throwAway();
  }

  // The controller answers on the same channels.
  firstCard.releaseChannels();
  // The functions above read this constant, which works because they are first called after it has
  // its value.
  const controller = createWindowsController({
    application,
    unlockFromCard,
    mainWindow,
    maker,
    borderless,
    earlyShellWindow: firstCard.handOver,
    startHidden: firstCard.hidden,
    channels: desktop.channels,
    backups,
    accountScreens,
    cover: {
      // The lock passes in its own question whether the cover is still open, and it is handed on
      // to the check of the PIN.
      uncover: (cover, pin) =>
        idleLock.uncoverWithPin(cover, stillOpen =>
          application.confirmPinToUncover(pin, stillOpen),
        ),
      stopAndLock: idleLock.stopAndLock,
    },
    // A close counts as the person's only if no quit is under way, no page is being torn down and
    // the page gate has an epoch. Otherwise a window closed by the program itself would bring up
    // the question about closing.
    closeIsThePersons: () =>
      !quitRoad.quitting() && !gate.pageTeardownInProgress() && gate.pageGateEpoch() !== null,
    onPersonClosedMain: () => void closeMain(),
    closedWindows,
    onCardWaits: notices.tellCardWaits,
    buildLabel: build.label,
    platform,
  });
  shell.attachShellWindow(controller);
  // Whoever locks the computer itself right after their PIN does not want the workspace open.
  desktop.presence.on('suspend', controller.forgetTypedPin);
  desktop.presence.on('lock-screen', controller.forgetTypedPin);

  // The words are set once before the first draw. That draw finds the same language and does not
  // set them again.
  let { language } = application.current();
  setLanguage(language, windowWords(language));
  const draw = (state: ApplicationState) => {
    const isNew = state.language !== language;
    // The new language is kept before anything is drawn, so that the next state is compared with
    // it.
    language = state.language;
    if (isNew) setLanguage(language, windowWords(language));
    controller.render(state);
    // Asked after rendering, since the view it follows may have changed with this state.
    fullScreen.follow(controller.currentView());
    if (isNew) void shell.followLanguage();
  };
  application.onState(draw);
  // onState is not relied on to report the present state, so the first card is drawn by hand.
  draw(application.current());
  sayWhatBecameOfRecordings(application, idleLock);

  setLoopbackReturnShell({
    language: () => application.current().language,
    accepted() {
      // The full screen is told of the return before a window comes forward.
      fullScreen.returned(controller.currentView());
      const target = returnTarget({
        covered: idleLock.covered(),
        workspaceOpen: application.workspaceOpen(),
        access: application.current().access?.state,
      });
      // A covered or locked workspace must not be passed over, so the target is worked out from
      // the state at the moment of return. For any other target neither window is moved.
      if (target === 'main') bringWindowForward(mainWindow.native(), desktop.application);
      if (target === 'shell') bringWindowForward(controller.cover.window(), desktop.application);
    },
  });
  return controller;
}

/** What the program that shows the windows says by itself. */
function windowWords(language: ApplicationState['language']): DesktopWords {
  // The words are picked for one language at a time, so a change of language needs the whole
  // record built and set again.
  return {
    question: UI.siteWantsLogin[language],
    refused: UI.siteRefusedLogin[language],
    name: UI.userName[language],
    password: UI.password[language],
    stay: UI.pageAsksToStay[language],
    leave: UI.leavePage[language],
    stayHere: UI.stayOnPage[language],
    noForms: UI.pdfFormsReadOnly[language],
    sendsAgain: UI.pageSendsAgain[language],
    sendAgain: UI.sendAgain[language],
    sendNothing: UI.sendNothing[language],
    downloads: UI.pageDownloadsMore[language],
    files: UI.filesOfWantedKinds[language],
    fullScreen: UI.pageFillsScreen[language],
    back: UI.back[language],
    saveAs: UI.saveAs[language],
    'Double Sided Printing': UI.printTwoSided[language],
    Off: UI.printOneSided[language],
    'Long side binding': UI.printBoundLong[language],
    'Short side binding': UI.printBoundShort[language],
    Pages: UI.printPages[language],
  };
}

/** A lock took the recording's window away, so the next unlock tells how it ended. */
function sayWhatBecameOfRecordings(application: LocalApplication, idleLock: IdleLockHold) {
  let wasUnlocked = false;
  application.onState(({ access }) => {
    const isUnlocked = access?.state === 'unlocked';
    // The notice is taken from the idle lock only at the step into unlocked. Asked at every state,
    // it could be taken while the workspace is still locked.
    const notice = isUnlocked && !wasUnlocked ? idleLock.takeRecordingNotice() : null;
    wasUnlocked = isUnlocked;
    if (notice !== null) application.showRecordingNotice(notice);
  });
}
