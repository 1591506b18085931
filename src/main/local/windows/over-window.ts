/*
 * Puts one card window at a time over a parent window and undoes its effects on that parent when
 * it goes. Opening reuses or makes the window, takes the holds, lays it on the parent, disables
 * the parent and shows the card. Both ways out, the window's own closed event and a close from
 * here, meet in one teardown that runs once per window. Drawing, focus and sender checks go to
 * whichever window is current, and do nothing or answer no without one.
 */
import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Window } from '../../../platform/windows.ts';
import type { LocalWindowView } from '../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../shared/guarded.ts';
import { once } from '../../../shared/queues.ts';
import type { MainWindowPort } from '../../desktop-shell/main-window-port.ts';
import type { Release } from '../../desktop-shell/window-ports.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import { type CardPage, openCardPage } from './card-page.ts';
import type { KeyGate } from './key-gate.ts';
import type { ShellWindowMaker } from './shell-window-maker.ts';

interface OverWindowPorts {
  readonly maker: Pick<ShellWindowMaker, 'shellPage' | 'makeOverWindow'>;
  readonly holds: Pick<MainWindowPort, 'holdBrowserViews' | 'holdPageForSecretEntry'>;
  readonly gate: KeyGate;
  /** The person wants the card closed; the window stays. */
  readonly onCloseAsked: () => void;
  readonly onGone: () => void;
}

interface OverOptions {
  readonly secret: boolean;
  readonly zoomFactor: number | null;
  /** The person waits for this card, and has whatever lies before it go behind. */
  readonly isAskedFor: boolean;
}

/** Whatever refused the hold. */
const HOLD_REFUSED_CODE = 'LOCAL_HOLD_WITHOUT_OVER_WINDOW';

/** After these the main window's content may lie elsewhere. */
const FOLLOWED = ['move', 'resize', 'enter-full-screen', 'leave-full-screen'] as const;

interface Opened {
  readonly window: Window;
  readonly parent: Window;
  readonly page: CardPage;
  /** The holds are taken anew only when this changes; null before the first. */
  heldForSecret: boolean | null;
  isRefused: boolean;
  releases: readonly Release[];
  hadFocus: boolean;
  readonly end: () => void;
}

/**
 * The window for cards above the open workspace, laid exactly on it. While it stands the workspace
 * takes no input, and nothing of its pages can lie over what is typed here.
 */
export function createLocalOverWindow(ports: OverWindowPorts) {
  const { maker, holds, gate } = ports;
  let opened: Opened | null = null;
  let mayClose = false;

  function ensure(parent: Window): Opened {
    // Another parent ends the old card first, so onGone has already run before the new window is
    // made.
    if (opened?.parent === parent) return opened;
    close();
    const window = maker.makeOverWindow(parent);
    const page = openCardPage(window, {
      file: maker.shellPage,
      // The gate is bound to this window, so a key released to an earlier one counts for nothing
      // here.
      guarded: view => gate.guarded(window, view),
    });
    // Late events of a window that has been replaced or ended do nothing.
    const own = (run: () => void) => () => {
      if (opened?.window === window) run();
    };
    const removals = [
      ...FOLLOWED.map(change =>
        parent.on(
          change,
          own(() => lay(window, parent)),
        ),
      ),
      parent.on(
        'focus',
        own(() => safely(() => window.focus(), undefined)),
      ),
    ];
    const made: Opened = {
      window,
      parent,
      page,
      heldForSecret: null,
      isRefused: false,
      releases: [],
      hadFocus: false,
      end: once(() => {
        // Cleared first, so that onGone and any late event already find no window.
        opened = null;
        release(made);
        for (const remove of removals) remove();
        // Enabled before it is focused; without this the workspace would stay without input after
        // the card has gone.
        if (!parent.isDestroyed()) {
          safely(() => parent.setEnabled(true), undefined);
          if (made.hadFocus) safely(parent.focus, undefined);
        }
        ports.onGone();
      }),
    };
    window.on('close', event => {
      if (mayClose) return;
      event.preventDefault();
      own(ports.onCloseAsked)();
    });
    window.on('closed', made.end);
    // Without its page the card could not be answered, while the parent stays disabled.
    window.page.on('process-gone', own(close));
    opened = made;
    return made;
  }

  // A hold that throws counts as refused, like one that answers null. With secret true and only
  // the second refused, taken is [end, null]: isRefused becomes true and the first is still kept
  // for release.
  function hold(over: Opened, secret: boolean) {
    release(over);
    const { window } = over;
    const taken = [
      safely(() => holds.holdBrowserViews(window), null),
      ...(secret ? [safely(() => holds.holdPageForSecretEntry(window), null)] : []),
    ];
    // Set even after a refusal: opening again with the same secret does not retry, and answers the
    // same code.
    over.heldForSecret = secret;
    over.isRefused = taken.includes(null);
    over.releases = taken.filter(end => end !== null);
  }

  function close() {
    if (!opened) return;
    const { window, end } = opened;
    // Read before the window is destroyed; only then can the teardown give the focus back to the
    // parent.
    opened.hadFocus = window.isFocused();
    safely(() => window.destroy(), undefined);
    // Also when destroying failed; if the closed event came first, this does nothing.
    end();
  }

  return Object.freeze({
    current: () => opened?.window ?? null,
    view: () => opened?.page.view() ?? null,
    isFrom: (event: ChannelEvent) => opened?.page.isFrom(event) === true,
    /** Answers a code when no secret may be typed. */
    open(parent: Window, { secret, zoomFactor, isAskedFor }: OverOptions): string | null {
      const over = ensure(parent);
      const { window } = over;
      if (over.heldForSecret !== secret) hold(over, secret);
      lay(window, parent);
      if (zoomFactor !== null) safely(() => window.page.setZoom(zoomFactor), undefined);
      safely(() => parent.setEnabled(false), undefined);
      if (!window.isVisible()) {
        // The person may be typing in another program.
        if (isAskedFor || parent.isFocused()) showAndFocus(window);
        else window.showInactive();
      }
      // Even with a code the card stays open and the parent disabled; closing it is up to the
      // caller.
      return secret && over.isRefused ? HOLD_REFUSED_CODE : null;
    },
    draw: (view: LocalWindowView) => opened?.page.draw(view),
    focus() {
      if (opened?.window.isVisible()) opened.window.focus();
    },
    close,
    // Holds for later windows too, until it is set back.
    letClose(allowed: boolean) {
      mayClose = allowed;
    },
  });
}

/**
 * One failing release does not keep the others from running, and the emptied list keeps any from
 * running twice.
 */
function release(over: Opened) {
  for (const end of over.releases) safely(end, undefined);
  over.releases = [];
}

function lay(window: Window, parent: Window) {
  safely(() => window.setBounds(parent.bounds()), undefined);
}
