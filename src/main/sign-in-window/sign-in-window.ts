import type { Bounds, Window } from '../../platform/windows.ts';
import { once } from '../../shared/queues.ts';
import { UI } from '../../shared/texts/window-texts.ts';
import { type Clock, systemClock } from '../../shared/timers.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import { inMiddleOf } from '../utils/rectangles.ts';
import { showAndFocus } from '../utils/show-and-focus.ts';
import { followSignIn, type SignInJourney } from './follow-sign-in.ts';
import { classifySignInWindowNavigation, describeSignInAddress } from './sign-in-addresses.ts';

const SIGN_IN_WINDOW_WIDTH = 560;
const SIGN_IN_WINDOW_HEIGHT = 760;
const SIGN_IN_WINDOW_MIN_WIDTH = 320;
const SIGN_IN_WINDOW_MIN_HEIGHT = 400;
const SCREEN_MARGIN = 32;
/** A page that takes longer is seen while it loads. */
const SIGN_IN_WINDOW_SHOW_FALLBACK_MS = 1500;

/** The one window above the workspace in which the person signs in to an outside service. */
export type SignInWindows = ReturnType<typeof createSignInWindows>;

export interface SignInRequest extends Pick<SignInJourney, 'appUrl' | 'onFinish'> {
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

  function openWindow({ parent, startUrl, appUrl, onFinish }: SignInRequest) {
    const language = desktop.language();
    const window = windows.create({
      ...boundsOver(displays.matching(parent.bounds()).workArea),
      minWidth: SIGN_IN_WINDOW_MIN_WIDTH,
      minHeight: SIGN_IN_WINDOW_MIN_HEIGHT,
      title: UI.signInWindowTitle[language],
      fullscreenable: false,
      show: false,
      parent,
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
    followSignIn({ window, appUrl, language, outside, clock, log, onFinish });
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
      if (classifySignInWindowNavigation(request.startUrl, request.appUrl) !== 'continue') {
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
