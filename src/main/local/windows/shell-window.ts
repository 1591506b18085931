import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Window } from '../../../platform/windows.ts';
import type {
  LocalWindowView,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../shared/guarded.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { WindowPlacement } from '../../desktop-shell/window-ports.ts';
import { showAndFocus, showMinimized } from '../../utils/show-and-focus.ts';
import { takePlace } from '../../utils/window-place.ts';
import { shownZoom } from '../../utils/zoom-range.ts';
import { type CardPage, openCardPage } from './card-page.ts';
import type { WindowsControllerPorts } from './controller-ports.ts';
import type { KeyGate } from './key-gate.ts';

/** A page that has not emptied itself by then may be gone; its window goes all the same. */
const EMPTYING_MAX_MS = 500;

interface ShellWindowPorts
  extends Pick<WindowsControllerPorts, 'maker' | 'borderless' | 'earlyShellWindow'> {
  readonly gate: KeyGate;
  /** The person wants it closed; it stays until `letClose`. */
  readonly onCloseAsked: () => void;
  readonly clock: Clock;
}

/** The program's own window, for every card that does not lie above the open workspace. */
export function createShellWindow(ports: ShellWindowPorts) {
  const { maker, borderless, gate, clock } = ports;
  let window: Window | null = null;
  let page: CardPage | null = null;
  /** What stands on it, so that the same card drawn again does not take the focus again. */
  let screen: WindowScreen | null = null;
  let mayClose = false;
  /** Ends the wait for the page to be empty; null while the window is to stay. */
  let stay: (() => void) | null = null;

  function ensure(): Window {
    window ??= open();
    return window;
  }

  function open(): Window {
    const early = safely(ports.earlyShellWindow, null);
    const opened = early?.window ?? maker.makeShellWindow();
    if (early && opened.isVisible()) screen = 'starting';
    const shown = openCardPage(opened, {
      file: maker.shellPage,
      loaded: early?.loaded,
      guarded: view => gate.guarded(opened, view),
    });
    page = shown;
    // A page whose process ended would leave the person without any card.
    opened.page.on('process-gone', () => {
      gate.startAnew();
      shown.loadAgain();
    });
    opened.on('close', event => {
      if (mayClose) return;
      event.preventDefault();
      ports.onCloseAsked();
    });
    opened.on('closed', () => {
      window = null;
      page = null;
      screen = null;
    });
    return opened;
  }

  function stayHere() {
    stay?.();
    stay = null;
  }

  function bringForward() {
    stayHere();
    showAndFocus(ensure());
  }

  function leave() {
    if (!stay) return;
    stayHere();
    if (window?.isVisible()) window.hide();
  }

  return Object.freeze({
    live: () => window,
    view: () => page?.view() ?? null,
    isFrom: (event: ChannelEvent) => page?.isFrom(event) === true,
    bringForward,
    /** Null: empty, as a lock that is still to say what it shows. */
    draw(
      view: LocalWindowView | null,
      { inFront, minimized = false }: { readonly inFront: boolean; readonly minimized?: boolean },
    ) {
      const drawn = ensure();
      const isNew = view?.screen !== screen || !drawn.isVisible();
      page?.draw(view);
      if (!inFront) return;
      screen = view?.screen ?? null;
      if (!isNew) return;
      // The person works elsewhere meanwhile, and comes back to whatever it says then.
      if (drawn.isVisible() && drawn.isMinimized()) stayHere();
      else if (minimized) {
        stayHere();
        showMinimized(drawn);
      } else bringForward();
    },
    /** A window comes back with the picture that it last had, so it goes once its page is empty. */
    hide() {
      page?.draw(null);
      screen = null;
      if (window?.isVisible()) stay ??= clock.after(EMPTYING_MAX_MS, leave);
    },
    emptied(event: ChannelEvent) {
      if (page?.isFrom(event)) leave();
    },
    place(placement: WindowPlacement) {
      const placed = ensure();
      const zoom = shownZoom(placement.zoomFactor);
      safely(() => takePlace(placed, borderless, placement), undefined);
      if (zoom !== null) safely(() => placed.page.setZoom(zoom), undefined);
    },
    letClose(allowed: boolean) {
      mayClose = allowed;
    },
  });
}
