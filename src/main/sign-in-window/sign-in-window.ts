import { ERR_ABORTED } from '../../platform/page-loads.ts';
import type { Bounds, Window } from '../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import { once } from '../../shared/queues.ts';
import { LANGUAGE_DIRECTION } from '../../shared/texts/shell-language.ts';
import { UI } from '../../shared/texts/window-texts.ts';
import { type Clock, systemClock } from '../../shared/timers.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import { PAGE_KINDS } from '../page-gate/page-kinds.ts';
import { inMiddleOf } from '../utils/rectangles.ts';
import { showAndFocus } from '../utils/show-and-focus.ts';
import {
  classifySignInWindowNavigation,
  describeSignInAddress,
  signInPopupOpensInBrowser,
  signInWindowTitle,
  startsInteractiveSignIn,
} from './sign-in-addresses.ts';

const SIGN_IN_WINDOW_WIDTH = 560;
const SIGN_IN_WINDOW_HEIGHT = 760;
const SIGN_IN_WINDOW_MIN_WIDTH = 320;
const SIGN_IN_WINDOW_MIN_HEIGHT = 400;
const SCREEN_MARGIN = 32;
/** A page that takes longer is seen while it loads. */
const SIGN_IN_WINDOW_SHOW_FALLBACK_MS = 1500;

/** The one window above the workspace in which the person signs in to an outside service. */
export type SignInWindows = ReturnType<typeof createSignInWindows>;

export interface SignInRequest extends Pick<SignInJourney, 'onFinish'> {
  /** The window goes with it, and then nobody is told. */
  readonly parent: Window;
  readonly startUrl: string;
}

interface SignInWindowPorts {
  readonly desktop: Pick<PageDesktop, 'displays' | 'language' | 'outside' | 'windows'>;
  readonly clock?: Clock | undefined;
  readonly log?: SignInJourney['log'] | undefined;
}

export function createSignInWindows({
  desktop: { displays, outside, windows, ...desktop },
  clock = systemClock,
  log = console,
}: SignInWindowPorts) {
  let open: Window | null = null;

  function openWindow({ parent, startUrl, onFinish }: SignInRequest) {
    const language = desktop.language();
    const window = windows.create({
      ...boundsOver(displays.matching(parent.bounds()).workArea),
      minWidth: SIGN_IN_WINDOW_MIN_WIDTH,
      minHeight: SIGN_IN_WINDOW_MIN_HEIGHT,
      title: UI.signInWindowTitle[language],
      fullscreenable: false,
      show: false,
      parent,
      page: { rule: PAGE_KINDS.signIn },
    });
    const { page } = window;
    open = window;
    const show = once(() => window.show());
    const cancelShow = clock.after(SIGN_IN_WINDOW_SHOW_FALLBACK_MS, show);
    page.on('did-finish-load', show);
    window.on('closed', () => {
      cancelShow();
      open = null;
    });
    followSignIn({ window, language, outside, clock, log, onFinish });
    log.info(`[sign-in] opening the sign-in window at ${describeSignInAddress(startUrl)}`);
    // A failure is told by the page's own event.
    page.load(startUrl).catch(() => {});
  }

  return Object.freeze({
    /** False: one is open already and comes forward, or the address begins no sign-in. */
    openSignInWindow(request: SignInRequest) {
      if (open !== null) {
        showAndFocus(open);
        log.info('[sign-in] a sign-in is already open; brought it forward');
        return false;
      }
      if (!startsInteractiveSignIn(request.startUrl, LOCAL_ORIGIN)) {
        const where = describeSignInAddress(request.startUrl);
        log.warn(`[sign-in] refused to start a sign-in at ${where}`);
        return false;
      }
      openWindow(request);
      return true;
    },
  });
}

/** In the middle of the screen, and no larger than it has room for. */
function boundsOver(screen: Bounds): Bounds {
  const fitted = (wanted: number, least: number, room: number) =>
    Math.max(least, Math.min(wanted, room - SCREEN_MARGIN));
  return inMiddleOf(screen, {
    width: fitted(SIGN_IN_WINDOW_WIDTH, SIGN_IN_WINDOW_MIN_WIDTH, screen.width),
    height: fitted(SIGN_IN_WINDOW_HEIGHT, SIGN_IN_WINDOW_MIN_HEIGHT, screen.height),
  });
}

interface SignInJourney {
  readonly window: Window;
  readonly language: InterfaceLanguage;
  readonly outside: PageDesktop['outside'];
  readonly clock: Clock;
  readonly log: Pick<Console, 'info' | 'warn' | 'error'>;
  /** Told once, after the window has gone. */
  readonly onFinish: () => void;
}

/** Goes with the sign-in from page to page, and keeps it from where it has no business. */
function followSignIn(journey: SignInJourney): void {
  const { window, language, outside, clock, log } = journey;
  const { page } = window;
  let hasFinished = false;

  /** The page that asked still waits for its answer. */
  function soon(run: () => void) {
    clock.after(0, () => {
      if (!window.isDestroyed()) run();
    });
  }

  function finish() {
    hasFinished = true;
    log.info('[sign-in] the sign-in is back in the app; the main window continues');
    soon(() => {
      window.destroy();
      try {
        journey.onFinish();
      } catch {
        log.error('[sign-in] continuing in the main window failed');
      }
    });
  }

  const showFailure = signInFailure(journey);

  page.on('led-elsewhere', ({ url, isRedirect }) => {
    if (hasFinished) return;
    if (classifySignInWindowNavigation(url, LOCAL_ORIGIN) === 'finish') return finish();
    log.warn(`[sign-in] refused a navigation to ${describeSignInAddress(url)}`);
    if (isRedirect) showFailure();
  });
  page.on('did-navigate', url =>
    window.setTitle(signInWindowTitle(UI.signInWindowTitle[language], url)),
  );
  page.on('did-fail-load', ({ errno, url }) => {
    if (errno === ERR_ABORTED || hasFinished) return;
    const where = describeSignInAddress(url);
    log.warn(`[sign-in] a sign-in page did not load (${errno}) at ${where}`);
    showFailure();
  });
  page.on('process-gone', () => soon(window.destroy));
  page.on('wanted-window', ({ url }) => {
    if (signInPopupOpensInBrowser(url, LOCAL_ORIGIN)) {
      outside.openAddress(url).catch(() => {
        log.warn('[sign-in] the browser did not open a link from a sign-in page');
      });
    } else log.warn(`[sign-in] refused a new window for ${describeSignInAddress(url)}`);
  });
}

/** Tells the user why a sign-in cannot continue. */
interface FailureTexts {
  readonly heading: Readonly<Record<InterfaceLanguage, string>>;
  readonly body: Readonly<Record<InterfaceLanguage, string>>;
}

const PAGE_NOT_LOADED: FailureTexts = {
  heading: UI.signInNotLoaded,
  body: UI.signInNotLoadedBody,
};

/** Returns a function that replaces the sign-in page with the reason for its first failure. */
export function signInFailure({
  window: { isDestroyed, page },
  language,
  clock,
}: Pick<SignInJourney, 'window' | 'language' | 'clock'>) {
  let isShown = false;
  return (texts = PAGE_NOT_LOADED) => {
    if (isShown) return;
    isShown = true;
    // Loads it a moment later, because this may be called while the page asks whether it may
    // navigate.
    clock.after(0, () => {
      if (!isDestroyed()) page.load(signInFailurePage(language, texts)).catch(() => {});
    });
  };
}

/** Returns a `data:` URL, because that page also loads without a connection. */
function signInFailurePage(language: InterfaceLanguage, { heading, body }: FailureTexts): string {
  const page = `<!doctype html>
<html lang="${language}" dir="${LANGUAGE_DIRECTION[language]}">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>${UI.signInWindowTitle[language]}</title>
<style>
  body { margin: 0 auto; padding: 96px 32px; max-width: 400px; background: #fff; color: #1f1f1f;
    font: 15px/1.6 system-ui, sans-serif; text-align: center }
  h1 { font-size: 20px; font-weight: 600 }
</style>
<h1>${heading[language]}</h1>
<p>${body[language]}</p>
</html>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
}
