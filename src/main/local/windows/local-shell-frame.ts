import type { Application } from '../../../platform/application.ts';
import type { PageOptions } from '../../../platform/pages.ts';
import type { Window, WindowOptions } from '../../../platform/windows.ts';
import type { LocalWindowView } from '../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../shared/guarded.ts';
import { SHELL_WINDOW_PRE_PAINT_COLOUR } from '../../main-window/main-window-look.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import type { BorderlessMode } from '../../utils/window-place.ts';
import type { LocalAccessState } from '../access/access-states.ts';

/** A shell window looks and stands as the main window does, and waits to be shown. */
export function shellWindowOptions({
  look,
  page,
}: {
  readonly look: WindowOptions;
  readonly page: PageOptions;
}): WindowOptions {
  const background = SHELL_WINDOW_PRE_PAINT_COLOUR;
  return { ...look, show: false, backgroundColor: background, page: { ...page, background } };
}

/** Keeps the shell window in full screen, and out of it while the person signs in in the browser. */
export function createShellWindowFullScreen({
  mode,
  launchesFullscreen,
}: {
  readonly mode: BorderlessMode;
  readonly launchesFullscreen: () => boolean;
}) {
  let window: Window | null = null;
  /** It owes the window the way back into full screen. */
  let steppedOut = false;
  /** The browser came back before the card that waits for it went away. */
  let returnArrived = false;

  const live = () => (window?.isDestroyed() === false ? window : null);

  function fill(filled: Window) {
    safely(() => {
      // Also one that is still said to be there, while it leaves.
      if (launchesFullscreen()) mode.enter(filled);
    }, undefined);
  }

  return Object.freeze({
    /** Follows this window from now on. */
    launch(launched: Window) {
      window = launched;
      steppedOut = false;
      fill(launched);
    },
    /** After every drawing. */
    follow(view: LocalWindowView | null) {
      const followed = live();
      if (!followed) {
        steppedOut = false;
        returnArrived = false;
        return;
      }
      const waits = browserSignInWaits(view);
      returnArrived &&= waits;
      const isAway = waits && !returnArrived;
      if (isAway && !steppedOut && safely(() => mode.isOn(followed), false)) {
        safely(() => mode.leave(followed), undefined);
        steppedOut = true;
      } else if (!isAway && steppedOut) {
        steppedOut = false;
        fill(followed);
      }
    },
    /** The browser came back with an accepted sign-in. */
    returned(view: LocalWindowView | null) {
      const followed = live();
      if (!followed) return;
      returnArrived = browserSignInWaits(view);
      if (!steppedOut) return;
      steppedOut = false;
      fill(followed);
    },
  });
}

const IN_THE_BROWSER = ['opening', 'browser', 'opening-again'];

/** The person signs in in their browser, which a card that fills the screen would hide. */
function browserSignInWaits(view: LocalWindowView | null): boolean {
  if (view?.over) return false;
  if (view?.screen === 'notice') return view.signingIn === true;
  if (view?.screen !== 'first-run') return false;
  return view.signIn
    ? IN_THE_BROWSER.includes(view.signIn.step)
    : view.actions.includes('cancelSignIn');
}

/** Which window comes forward after a sign-in in the browser. */
export function returnTarget(now: {
  readonly covered: boolean;
  readonly workspaceOpen: boolean;
  readonly access: LocalAccessState | undefined;
}): 'main' | 'shell' | null {
  if (now.covered) return null;
  if (now.workspaceOpen) return 'main';
  return now.access === 'first-run' || now.access === 'confirm-account' ? 'shell' : null;
}

/** In front of the browser, too. False: there is no window, or it could not be shown. */
export function bringWindowForward(
  window: Window | null,
  app: Pick<Application, 'activate'>,
): boolean {
  if (!window || window.isDestroyed()) return false;
  return safely(() => {
    app.activate();
    showAndFocus(window);
    return true;
  }, false);
}

/** Only a Mac shows the program's menu by itself; false: nothing was installed. */
export function installShellContextMenu(
  window: Pick<Window, 'page'>,
  platform: NodeJS.Platform,
  popup: () => void,
): boolean {
  if (platform === 'darwin') return false;
  window.page.on('context-menu', () => safely(popup, undefined));
  return true;
}
