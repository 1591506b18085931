import type { NavigationEvent } from '../../../platform/pages.ts';
import type { Session } from '../../../platform/sessions.ts';
import type { Window } from '../../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { guardedAsync, type Log } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { listenerList } from '../../../shared/listeners.ts';
import { type Clock, systemClock, wait, within } from '../../../shared/timers.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../configuration/identity.ts';
import type { PageDesktop } from '../shell-profile/doors/page-desktop.ts';
import type { MainWindowLook } from '../shell-profile/main-window-look.ts';
import type { PageGate } from '../shell-profile/page-gate.ts';
import type {
  MainWindowPort,
  ShellWindowHooks,
  WindowPlacement,
} from '../shell-profile/window-ports.ts';
import { isLocalPageUrl } from './local-page-watch.ts';
import { type BorderlessMode, SHELL_WINDOW_PRE_PAINT_COLOUR } from './local-shell-frame.ts';

const WORKSPACE_PAGE = `${LOCAL_ORIGIN}${LOCAL_APPLICATION_IDENTITY.homePath}`;
const LANGUAGE_COOKIE = 'app_language';
const LANGUAGE_COOKIE_WAIT_MS = 1000;
/** Far more than the workspace takes to keep a few words. */
const KEEPING_MS = 300;

export interface MainWindowPorts {
  readonly application: Pick<LocalApplication, 'pageGate' | 'windowChanged'>;
  readonly desktop: Pick<PageDesktop, 'windows'>;
  readonly gate: PageGate;
  readonly look: MainWindowLook;
  readonly borderless: BorderlessMode;
  readonly session: Session;
  readonly language: () => InterfaceLanguage;
  readonly clock?: Clock | undefined;
  readonly log: Log;
}

export type MainWindow = ReturnType<typeof createMainWindow>;

/** The window of the open workspace; each unlock gets a new one and no lock leaves one behind. */
export function createMainWindow(ports: MainWindowPorts) {
  const { application, desktop, gate, session, borderless, clock = systemClock, log } = ports;
  let window: Window | null = null;
  let hooks: ShellWindowHooks | null = null;
  let hasLoaded = false;
  /** A page that loads while the workspace is hidden must not bring its window back. */
  let isWanted = false;
  /** Ends once the page that was hidden last has had its time. */
  let kept = Promise.resolve();
  const made = listenerList<[window: Window]>();
  const shown = listenerList();

  function open() {
    const opened = desktop.windows.create({
      ...ports.look.mainWindowLookOptions(),
      backgroundColor: SHELL_WINDOW_PRE_PAINT_COLOUR,
      page: { session, background: SHELL_WINDOW_PRE_PAINT_COLOUR },
    });
    window = opened;
    opened.page.on('will-navigate', stayInside);
    opened.page.on('will-redirect', stayInside);
    opened.page.on('did-finish-load', () => {
      hasLoaded = isLocalPageUrl(opened.page.url());
      if (window === opened && hasLoaded && isWanted) bringForward();
    });
    opened.on('closed', () => {
      if (window === opened) window = null;
    });
    opened.on('show', shown.tell);
    for (const change of ['show', 'hide', 'minimize', 'restore'] as const) {
      opened.on(change, application.windowChanged);
    }
    made.tell(opened);
    void load(opened);
  }

  async function load(into: Window) {
    hasLoaded = false;
    await chooseLanguage();
    if (window !== into) return;
    // A failure is told by the page's own event.
    into.page.load(WORKSPACE_PAGE).catch(() => {});
  }

  /** The pages are written in the language that this cookie names. */
  async function chooseLanguage() {
    const cookie = session.cookies.set({
      url: `${LOCAL_ORIGIN}/`,
      name: LANGUAGE_COOKIE,
      value: ports.language(),
      secure: true,
      sameSite: 'strict',
    });
    await guardedAsync(log, 'local-shell language cookie', () =>
      within(cookie, LANGUAGE_COOKIE_WAIT_MS, { clock }),
    );
  }

  function bringForward() {
    if (!window || window.isVisible()) return;
    const card = hooks?.cover.window();
    if (card?.isVisible()) borderless.place(window, borderless.isOn(card), card.bounds());
    window.show();
    window.focus();
  }

  /** A page keeps what was typed last when it is hidden. */
  function hide() {
    isWanted = false;
    if (!window?.isVisible()) return;
    window.hide();
    kept = wait(clock, KEEPING_MS);
  }

  function close() {
    const closing = window;
    window = null;
    if (closing && !closing.isDestroyed()) closing.destroy();
  }

  function leave() {
    hide();
    return kept;
  }

  /** The card's window takes the place of the workspace before its page goes. */
  function showLock() {
    if (window?.isVisible()) hooks?.showForLock(placementOf(window));
  }

  const placementOf = (placed: Window): WindowPlacement => ({
    bounds: placed.bounds(),
    fullScreen: borderless.isOn(placed),
    zoomFactor: gate.lastAppliedZoom(),
  });

  application.pageGate().onLockStarted(cause => {
    if (cause === 'lock') showLock();
    close();
  });

  const port: MainWindowPort = Object.freeze({
    show() {
      isWanted = true;
      if (!window && gate.pageWindowMayBeMade()) open();
      else if (hasLoaded) bringForward();
    },
    hide,
    reload() {
      if (window) void load(window);
    },
    native: () => window,
    windowShown: () => window?.isVisible() === true && !window.isMinimized(),
    onMade: made.add,
    onShown: shown.add,
    lastZoomFactor: gate.lastAppliedZoom,
    holdBrowserViews: () => gate.acquireBrowserViewHold(),
    holdPageForSecretEntry: () => gate.acquireSecretEntryHold(),
    holdOutOfFullScreen: () => () => {},
    openPageDialogs: gate.openPageDialogs,
    onPageDialogsChanged: gate.onPageDialogsChanged,
    pageUnavailableMayShow: () => gate.pageGateEpoch() !== null,
    confirmCloseOrQuit: async () => true,
    bringQuestionForward: () => false,
  });

  return Object.freeze({
    port,
    attachShellWindow(attached: ShellWindowHooks) {
      hooks ??= attached;
    },
    /** A lock is near: the workspace is out of sight, and its page has kept everything. */
    async beforeLock() {
      gate.beginLockPhaseZero();
      showLock();
      await leave();
    },
    /** The workspace goes out of sight, and its page keeps everything. */
    leave,
    /** Before a backup, a restore or a removal. */
    async closePageWindows() {
      await leave();
      close();
    },
  });
}

function stayInside(event: NavigationEvent): void {
  if (event.isMainFrame && !isLocalPageUrl(event.url)) event.preventDefault();
}
