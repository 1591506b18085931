import type { NavigationEvent } from '../../../platform/pages.ts';
import type { Session } from '../../../platform/sessions.ts';
import type { Window } from '../../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { guardedAsync, type Log } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { type Clock, wait, within } from '../../../shared/timers.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../configuration/identity.ts';
import type { PageDesktop } from '../shell-profile/doors/page-desktop.ts';
import type { MainWindowLook } from '../shell-profile/main-window-look.ts';
import { isLocalPageUrl, watchMainPage } from './local-page-watch.ts';
import { PRE_PAINT_COLOUR } from './shell-window.ts';
import { takePlaceOf } from './window-placement.ts';

const WORKSPACE_PAGE = `${LOCAL_ORIGIN}${LOCAL_APPLICATION_IDENTITY.homePath}`;
const LANGUAGE_COOKIE = 'app_language';
const LANGUAGE_COOKIE_WAIT_MS = 1000;
/** A page that has not loaded by then counts as failed, else the person would see no window at all. */
const OPENING_MAX_MS = 120_000;
/** Far more than the workspace takes to keep a few words. */
const KEEPING_MS = 300;

export interface MainWindowPorts {
  readonly desktop: Pick<PageDesktop, 'windows'>;
  readonly look: MainWindowLook;
  readonly session: Session;
  readonly language: () => InterfaceLanguage;
  /** Where the person looks now; the workspace opens in its place. */
  readonly cardWindow: () => Window | null;
  /** No window is made while a lock closes the workspace. */
  readonly mayBeMade: () => boolean;
  /** The page came on the screen, failed, or went away. */
  readonly onChange: () => void;
  readonly onVisibilityChange: () => void;
  readonly onSignedOut: () => void;
  readonly onClosedByPerson: () => void;
  readonly clock: Clock;
  readonly log: Log;
}

type PageState = 'none' | 'opening' | 'shown' | 'failed';

export type MainWindow = ReturnType<typeof createMainWindow>;

/** The window of the open workspace; each unlock gets a new one and no lock leaves one behind. */
export function createMainWindow(ports: MainWindowPorts) {
  const { desktop, session, clock, log } = ports;
  let window: Window | null = null;
  let state: PageState = 'none';
  let stopWaiting = () => {};
  let mayClose = false;
  /** The workspace shows now; a page that loads meanwhile must not bring its window back. */
  let isWanted = false;
  /** Ends once the page that was hidden last has had its time. */
  let kept = Promise.resolve();

  function become(next: PageState) {
    if (state === next) return;
    state = next;
    ports.onChange();
  }

  function open() {
    const opened = desktop.windows.create({
      ...ports.look.mainWindowLookOptions(),
      backgroundColor: PRE_PAINT_COLOUR,
      page: { session, background: PRE_PAINT_COLOUR },
    });
    window = opened;
    const own = (run: () => void) => () => {
      if (window === opened) run();
    };
    takeCardsPlace();
    opened.page.on('will-navigate', stayInside);
    opened.page.on('will-redirect', stayInside);
    watchMainPage(opened, {
      onFailed: own(failed),
      onLoaded: own(loaded),
      onSignedOut: own(ports.onSignedOut),
    });
    opened.on('close', event => {
      if (mayClose) return;
      event.preventDefault();
      ports.onClosedByPerson();
    });
    opened.on('closed', own(forget));
    for (const change of ['show', 'hide', 'minimize', 'restore'] as const) {
      opened.on(change, ports.onVisibilityChange);
    }
    void load(opened);
  }

  async function load(into: Window) {
    state = 'opening';
    stopWaiting();
    stopWaiting = clock.after(OPENING_MAX_MS, failed);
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

  function loaded() {
    stopWaiting();
    if (isWanted) bringForward();
    become('shown');
  }

  function takeCardsPlace() {
    const card = ports.cardWindow();
    if (window && card) takePlaceOf(window, card);
  }

  function bringForward() {
    if (!window || window.isVisible()) return;
    // The person may have moved the card meanwhile.
    takeCardsPlace();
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

  function failed() {
    stopWaiting();
    log('the page of the workspace is not there: LOCAL_MAIN_PAGE_FAILED');
    become('failed');
  }

  function forget() {
    stopWaiting();
    window = null;
    state = 'none';
  }

  return Object.freeze({
    live: () => window,
    hasFailed: () => state === 'failed',
    isOnItsWay: () => state === 'opening' && window?.isVisible() !== true,
    /** The workspace is open: makes its window, or shows the one that was hidden. */
    show() {
      isWanted = true;
      if (state === 'shown') bringForward();
      else if (!window && ports.mayBeMade()) open();
    },
    hide,
    reload() {
      if (window) void load(window);
    },
    /** Gives the page its time also where a new state, or the quit, has just hidden it. */
    leave() {
      hide();
      return kept;
    },
    /** Takes the page away at once, whatever it is doing. */
    close() {
      const closing = window;
      forget();
      if (closing && !closing.isDestroyed()) closing.destroy();
    },
    letClose(allowed: boolean) {
      mayClose = allowed;
    },
  });
}

function stayInside(event: NavigationEvent): void {
  if (event.isMainFrame && !isLocalPageUrl(event.url)) event.preventDefault();
}
