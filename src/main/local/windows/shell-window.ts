import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Desktop } from '../../../platform/desktop.ts';
import type { Window } from '../../../platform/windows.ts';
import { SHELL_WINDOW_PARTITION } from '../../../shared/contracts/local-constants.ts';
import {
  type LocalWindowView,
  WINDOW_VIEW_CHANNEL,
} from '../../../shared/contracts/local-window-contract.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import { applyShellWindowSessionRules } from '../session/session-rules.ts';
import type { MainWindowLook } from '../shell-profile/main-window-look.ts';
import { createKeyGate } from './key-gate.ts';

export const PRE_PAINT_COLOUR = '#F5F2EC';
/** A page that has not emptied itself by then may be gone; its window goes all the same. */
const EMPTYING_MAX_MS = 500;

export interface ShellWindowPorts {
  readonly desktop: Pick<Desktop, 'application' | 'windows' | 'sessions'>;
  readonly config: Pick<LocalConfiguration, 'layout' | 'development'>;
  readonly look: MainWindowLook;
  /** The person wants it closed; it stays until `mayClose`. */
  readonly onCloseAsked: () => void;
  readonly clock: Clock;
}

export type ShellWindow = ReturnType<typeof createShellWindow>;

/** The one window that shows the shell's cards; made when the first card needs it. */
export function createShellWindow(ports: ShellWindowPorts) {
  const { desktop, config, look, onCloseAsked, clock } = ports;
  const { windowsDirectory, windowBridgeScript } = config.layout;
  const file = join(windowsDirectory, 'local-window.html');
  const address = pathToFileURL(file).href;
  const session = desktop.sessions.fromPartition(SHELL_WINDOW_PARTITION);
  applyShellWindowSessionRules(session, { windowsDirectory, development: config.development });
  const gate = createKeyGate(desktop.application.platform);
  let window: Window | null = null;
  let hasLoaded = false;
  let view: LocalWindowView | null = null;
  let mayClose = false;
  /** Ends the wait for the page to be empty; null while the window is to stay. */
  let stay: (() => void) | null = null;

  function ensure(): Window {
    window ??= open();
    return window;
  }

  function open(): Window {
    const opened = desktop.windows.create({
      ...look.mainWindowLookOptions(),
      backgroundColor: PRE_PAINT_COLOUR,
      page: { session, bridgeScript: windowBridgeScript, background: PRE_PAINT_COLOUR },
    });
    const { page } = opened;
    page.on('will-frame-navigate', event => event.preventDefault());
    page.on('did-finish-load', () => {
      hasLoaded = true;
      send();
    });
    // A page whose process ended would leave the person without any card.
    page.on('process-gone', load);
    opened.on('close', event => {
      if (mayClose) return;
      event.preventDefault();
      onCloseAsked();
    });
    opened.on('closed', () => {
      window = null;
      hasLoaded = false;
    });
    function load() {
      hasLoaded = false;
      if (!page.isDestroyed()) page.loadFile(file).catch(() => {});
    }
    load();
    return opened;
  }

  function send() {
    if (window && hasLoaded) window.page.send(WINDOW_VIEW_CHANNEL, currentView());
  }

  function currentView(): LocalWindowView | null {
    return window && view && gate.guarded(window, view);
  }

  function leave() {
    if (!stay) return;
    stay();
    stay = null;
    if (window?.isVisible()) window.hide();
  }

  /** Only the card's own page, and none that it may show inside, speaks for the person. */
  const isFromCard = ({ sender, senderFrame }: ChannelEvent) =>
    sender === window?.page && senderFrame.top && senderFrame.url === address;

  /** Null: there is nothing to show, and nothing is answered. */
  function draw(next: LocalWindowView | null) {
    view = next;
    if (next) ensure();
    send();
  }

  return Object.freeze({
    ensure,
    draw,
    currentView,
    live: () => window,
    bringForward() {
      stay?.();
      stay = null;
      const shown = ensure();
      if (!shown.isVisible() || shown.isMinimized()) shown.show();
      shown.focus();
    },
    /** A window comes back with the picture that it last had, so it goes once its page is empty. */
    hide() {
      draw(null);
      if (window?.isVisible()) stay ??= clock.after(EMPTYING_MAX_MS, leave);
    },
    emptied(event: ChannelEvent) {
      if (isFromCard(event)) leave();
    },
    isSender: (event: ChannelEvent) => view !== null && isFromCard(event),
    releaseKey: gate.release,
    keyDrawn: gate.drawn,
    isKeyOnScreen: () => view?.screen === 'recovery-key' && gate.isKeyOnScreen(),
    letClose(allowed: boolean) {
      mayClose = allowed;
    },
  });
}
