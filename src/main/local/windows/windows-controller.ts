import type { ChannelEvent } from '../../../platform/channels.ts';
import {
  type LocalWindowView,
  type QuestionCard,
  WINDOW_EMPTIED_CHANNEL,
  type WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../shared/guarded.ts';
import { together } from '../../../shared/queues.ts';
import { systemClock } from '../../../shared/timers.ts';
import type { CoverCardState, WindowPlacement } from '../../desktop-shell/window-ports.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import { placeOf } from '../../utils/window-place.ts';
import type { ApplicationState } from '../application/application-state.ts';
import {
  mainWindowShouldShow,
  openingWorkspaceView,
  pageUnavailableView,
} from '../cards/local-window-view.ts';
import { overCancelAction, withPageDialogs } from '../cards/view-decorations.ts';
import { createCardAbove } from './card-above.ts';
import { answerCardPage } from './card-calls.ts';
import { cardChoice } from './card-choice.ts';
import { comingLock } from './coming-lock.ts';
import type { WindowsControllerPorts } from './controller-ports.ts';
import { createCoveredCard } from './covered-card.ts';
import { createKeyGate } from './key-gate.ts';
import { watchMainWindow } from './main-window-watch.ts';
import { createLocalOverWindow } from './over-window.ts';
import { createShellQuestion } from './shell-question.ts';
import { createShellWindow } from './shell-window.ts';
import { windowActions } from './window-actions.ts';

export type WindowsController = ReturnType<typeof createWindowsController>;

/** Shown even when the program was started with the computer. */
const SHOWN_WHEN_STARTED_HIDDEN: readonly WindowScreen[] = ['unavailable'];
/** They take the workspace's place by themselves, also while the person has put it away. */
const FAILURES: readonly WindowScreen[] = ['unavailable', 'page-unavailable'];

/**
 * Draws the application's state: which card, in which window, and which window is on the screen.
 * The workspace's own window is only shown, hidden and watched through its port. The workspace's side
 * drives the windows here as `ShellWindowHooks`.
 */
export function createWindowsController(ports: WindowsControllerPorts) {
  const { application, mainWindow, maker, borderless, channels, accountScreens, closedWindows } =
    ports;
  const { clock = systemClock, platform = process.platform } = ports;
  const { unlockedEpoch } = application.pageGate();
  let lastState: ApplicationState | null = null;
  let programs: string | undefined;
  let isQuiet = ports.startHidden;
  let isQuitting = false;
  /** The person closed the open workspace's window; only they bring it back. */
  let mainHiddenByPerson = false;
  /** The unlocked epoch whose lock has taken the workspace's place already. */
  let lockedEpoch: number | null = null;
  let endKeyHold: (() => void) | null = null;

  const shellGate = createKeyGate(platform, clock);
  const overGate = createKeyGate(platform, clock);
  const shell = createShellWindow({
    maker,
    borderless,
    earlyShellWindow: ports.earlyShellWindow,
    gate: shellGate,
    onCloseAsked: shellClosedByPerson,
    clock,
  });
  const over = createLocalOverWindow({
    maker,
    holds: mainWindow,
    gate: overGate,
    onCloseAsked: cancelOver,
    onGone() {
      accountScreens.close();
      // A question that no window shows any more is answered; a lock that took it shows its own first.
      queueMicrotask(() => {
        if (currentView()?.screen !== 'question') question.answer(false);
      });
    },
  });
  const main = watchMainWindow({
    mainWindow,
    unlockedEpoch,
    closeIsThePersons: ports.closeIsThePersons,
    onClosedByPerson() {
      // Below a card it takes no input, though its frame may still have a button.
      if (over.current()) over.focus();
      else ports.onPersonClosedMain();
    },
    onSignedOut: () => void application.lockBecauseThePageSignedOut(),
    onChange: redraw,
    clock,
  });
  const cover = createCoveredCard({ answers: ports.cover, redraw });
  const lock = comingLock({ redraw });
  const above = createCardAbove({
    ...{ over, mainWindow },
    hideShell: shell.hide,
    onWaits: ports.onCardWaits,
  });
  const question = createShellQuestion({
    redraw,
    isDrawn: () => currentView()?.screen === 'question',
    bringForward: () => void bringQuestionForward(),
  });

  const openDialogs = () => safely(mainWindow.openPageDialogs, 1);
  const cards = cardChoice({ question, accountScreens, buildLabel: ports.buildLabel, openDialogs });

  /** Only one of the two windows shows a card. */
  const currentView = () => over.view() ?? shell.view();
  const isFromCard = (event: ChannelEvent) => (over.view() ? over : shell).isFrom(event);
  const keyGate = () => (over.view() ? overGate : shellGate);

  /** Draws the last state again: what lies beside it has changed. */
  function redraw() {
    if (lastState) render(lastState);
  }

  function render(state: ApplicationState) {
    lastState = state;
    lock.follow(state);
    // A window that comes up now would hold the quit up.
    if (isQuitting) return;
    const isUnlocked = state.access?.state === 'unlocked';
    if (!isUnlocked) cover.end();
    if (!isUnlocked || state.phase !== 'workspace') accountScreens.close();
    if (cover.stands()) drawCover(state);
    else drawState(state);
    // Its card may stand until the workspace has come, whose page would begin with nothing answered.
    const isKeyShown = state.recoveryKey !== null && shell.view()?.screen === 'recovery-key';
    holdBesideKey(isKeyShown && !lockHasBegun());
  }

  /** Further windows of the workspace would stand beside the key that its person asked for. */
  function holdBesideKey(isShown: boolean) {
    if (isShown === (endKeyHold !== null)) return;
    const window = shell.live();
    endKeyHold?.();
    endKeyHold = isShown && window ? mainWindow.holdPageForSecretEntry(window) : null;
  }

  /** Whoever covered the workspace keeps its windows hidden. */
  function drawCover(state: ApplicationState) {
    above.close();
    const view = withPageDialogs(cards.asked(state) ?? cover.view(state), openDialogs());
    shell.draw(view, { inFront: !cover.isHidden() });
  }

  function drawState(state: ApplicationState) {
    const isOpen = mainWindowShouldShow(state);
    // The lock has taken the workspace away already, and the state that says so is still to come.
    if (isOpen && lockHasBegun()) {
      drawInShell(cards.ofState(lock.after(state)), null);
      return;
    }
    if (state.operation) main.forgetFailure();
    const own = cards.ofState(state);
    const pageFailed = isOpen && own === null && main.hasFailed();
    const shows = isOpen && !pageFailed;
    if (shows) showMain(true);
    const recovered = programs === 'recovering' && state.supervisor?.phase === 'running';
    programs = state.supervisor?.phase;
    if (shows && recovered) mainWindow.reload({ staysHidden: mainHiddenByPerson });

    const onItsWay = main.onItsWay(shows);
    const opening = onItsWay ? openingWorkspaceView(state) : null;
    const card = own ?? (pageFailed ? pageUnavailableView(state) : opening);
    if (shows && !opening && above.draw(cards.aboveMain(state, card))) return;
    accountScreens.close();
    above.close();
    // What lies above the workspace waits for it: drawn here, it would change windows in a moment.
    const now = own?.screen === 'restarting' ? own : (opening ?? card);
    const asked = cards.asked(state);
    // A card that the person sees at work says as much until the workspace takes its place.
    const says = asked === null && now === opening && shell.view()?.busy === true;
    const placement = shows ? null : placementOfMain();
    if (onItsWay !== 'soon' || !says) drawInShell(asked ?? now, placement);
    // Only now: nothing else is to be seen between the two windows.
    if (!shows) showMain(false);
  }

  function lockHasBegun() {
    const epoch = unlockedEpoch();
    return epoch === null || epoch === lockedEpoch;
  }

  function showMain(shows: boolean) {
    const isVisible = mainWindow.native()?.isVisible() === true;
    // Whoever has shown it again asked for it.
    if (!shows || isVisible) mainHiddenByPerson = false;
    if (!shows) mainWindow.hide();
    // One that is on the screen stays as it is: it would take the focus at every new state.
    else if (!isVisible && !mainHiddenByPerson) mainWindow.show();
  }

  function drawInShell(card: LocalWindowView | null, placement: WindowPlacement | null) {
    if (!card) {
      shell.hide();
      return;
    }
    if (placement) shell.place(placement);
    const inFront = !isQuiet || SHOWN_WHEN_STARTED_HIDDEN.includes(card.screen);
    if (inFront) isQuiet = false;
    const minimized = FAILURES.includes(card.screen) && isMainAway();
    shell.draw(card, { inFront, minimized });
    if (minimized) ports.onCardWaits();
  }

  /** Until the card has taken its place. */
  function isMainAway(): boolean {
    const window = mainWindow.native();
    return mainHiddenByPerson || (window?.isVisible() === true && window.isMinimized());
  }

  /** Null: it is not on the screen, and the card stays where it is. */
  function placementOfMain(): WindowPlacement | null {
    const window = mainWindow.native();
    if (!window?.isVisible()) return null;
    return safely(
      () => ({ ...placeOf(window, borderless), zoomFactor: mainWindow.lastZoomFactor() }),
      null,
    );
  }

  function closeOverByPerson() {
    above.closeByPerson();
    redraw();
  }

  function cancelOver() {
    const wayOut = overCancelAction(over.view());
    if (wayOut === 'closeOver') closeOverByPerson();
    else if (wayOut) void act(wayOut, wayOut === 'answerQuestion' ? ['no'] : []);
  }

  function shellClosedByPerson() {
    const screen = shell.view()?.screen;
    if (screen === undefined || screen === 'removing-workspace') return;
    if (screen === 'question') question.answer(false);
    else if (cover.stands()) {
      cover.setHidden(true);
      void putCoveredCardAway();
    } else if (screen === 'notice') application.dismissNotices();
    else if (screen === 'result') application.dismissResult();
    else application.quit();
  }

  async function putCoveredCardAway() {
    const putAway = await closedWindows();
    // It may have been brought back by then.
    if (cover.isHidden()) shell.live()?.[putAway]();
  }

  /** False: no question is open. */
  function bringQuestionForward(): boolean {
    if (currentView()?.screen !== 'question') return false;
    safely(bringCardForward, undefined);
    return true;
  }

  function bringCardForward() {
    const workspace = mainWindow.native();
    if (!over.view()) shell.bringForward();
    else {
      if (workspace) showAndFocus(workspace);
      over.focus();
    }
  }

  function showInPlace(placement: WindowPlacement) {
    isQuiet = false;
    shell.place(placement);
    shell.bringForward();
  }

  const isWorkspaceOpen = () =>
    lastState !== null && !cover.stands() && mainWindowShouldShow(lastState) && !lockHasBegun();

  /** False: no open workspace can show them now. */
  function openAccountScreens(): boolean {
    if (!isWorkspaceOpen()) return false;
    accountScreens.open('account');
    redraw();
    return true;
  }

  const act = windowActions({
    application,
    unlockFromCard: ports.unlockFromCard,
    // Without a lock on its way a PIN would wait for the next one, and open the workspace after it.
    lockOver: async () => !lockHasBegun() || lock.over(),
    accountScreens,
    backups: ports.backups,
    cover,
    question,
    view: currentView,
    isKeyOnScreen: () => currentView()?.screen === 'recovery-key' && keyGate().isKeyOnScreen(),
    openAccountScreens,
    closeOver: closeOverByPerson,
    redraw,
    reloadWorkspacePage() {
      main.forgetFailure();
      mainWindow.reload();
      redraw();
    },
  });

  const dispose = together([
    answerCardPage({ channels, isFromCard, view: currentView, keyGate, act }),
    channels.on(WINDOW_EMPTIED_CHANNEL, shell.emptied),
    mainWindow.onPageDialogsChanged(redraw),
    main.dispose,
  ]);

  function letClose(allowed: boolean) {
    isQuitting = allowed;
    shell.letClose(allowed);
    over.letClose(allowed);
  }

  return Object.freeze({
    render,
    redraw,
    currentView,
    /** The shell's own question; true only for yes. The signal's abort answers no. */
    ask: (card: QuestionCard, signal?: AbortSignal) => question.ask(card, signal),
    bringQuestionForward,

    /** The person asks for the program again. */
    bringToFront() {
      cover.setHidden(false);
      mainHiddenByPerson = false;
      isQuiet = false;
      const workspace = mainWindow.native();
      if (currentView()) bringCardForward();
      else if (workspace && isWorkspaceOpen()) showAndFocus(workspace);
    },
    /** Its window goes, and all that runs in it goes on. Null: there is no open workspace on the screen. */
    async putMainAway() {
      const putAway = await closedWindows();
      if (!isWorkspaceOpen()) return null;
      mainHiddenByPerson = putAway === 'hide';
      if (putAway === 'hide') mainWindow.hide();
      else mainWindow.native()?.minimize();
      return putAway;
    },
    openAccountScreens,

    /** The lock screen takes the workspace's place. */
    showForLock(placement: WindowPlacement) {
      lockedEpoch = unlockedEpoch();
      over.close();
      showInPlace(placement);
      redraw();
    },
    /** A PIN that waits for the end of a lock opens nothing after it. */
    forgetTypedPin: lock.forget,
    /** The card of an operation is about to: until it is drawn, its window stands there empty. */
    showForOperation: showInPlace,
    showShellWindow() {
      cover.setHidden(false);
      isQuiet = false;
      shell.bringForward();
    },
    overWindow: over.current,
    /** The card above the workspace goes, as if the person had put it away. */
    putCardAway() {
      cancelOver();
      // One that is busy offers no way out.
      if (over.view()) closeOverByPerson();
    },
    cover: Object.freeze({
      show(placement: WindowPlacement, state: CoverCardState) {
        cover.begin(state);
        isQuiet = false;
        shell.place(placement);
        redraw();
        shell.bringForward();
      },
      update(state: CoverCardState) {
        if (!cover.stands()) return;
        cover.update(state);
        redraw();
      },
      hide() {
        cover.end();
        redraw();
      },
      window: shell.live,
    }),

    /** The quit may close the windows, until it is called off. */
    releaseForQuit: () => letClose(true),
    holdAfterCancelledQuit() {
      letClose(false);
      redraw();
    },
    /** From now on no card is drawn and none is answered. */
    dispose,
  });
}
