/*
 * Makes two kinds of window for the shell's cards and carries out the frame buttons that their
 * pages report. Both kinds share one session and one page description, set up when the maker is
 * created. The session gets its rules before a window is made with it, and later serves to tell a
 * card's message from another page's. A press comes in over the channel, is traced from its sender
 * to a window and ends in `pressFrame`.
 */
import { join } from 'node:path';
import type { Desktop } from '../../../platform/desktop.ts';
import type { Window } from '../../../platform/windows.ts';
import {
  FRAME_BUTTONS,
  type FrameButton,
  WINDOW_FRAME_CHANNEL,
} from '../../../shared/contracts/local-window-contract.ts';
import { oneOf } from '../../../shared/strict-read.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { MainWindowLook } from '../../main-window/main-window-look.ts';
import { PAGE_KINDS } from '../../page-gate/page-kinds.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import { applyShellWindowSessionRules } from '../session/session-rules.ts';
import { shellWindowOptions } from './local-shell-frame.ts';

interface ShellWindowMakerPorts {
  readonly desktop: Pick<Desktop, 'application' | 'windows' | 'sessions' | 'channels'>;
  readonly config: Pick<LocalConfiguration, 'layout' | 'development'>;
  readonly look: Pick<MainWindowLook, 'mainWindowLookOptions'>;
  /** Told of every shell window before anybody shows it. */
  readonly onShellWindow?: ((window: Window) => void) | undefined;
}

export type ShellWindowMaker = ReturnType<typeof createShellWindowMaker>;

const TRANSPARENT = '#00000000';
const title = UI.productName.en;
const isFrameButton = oneOf(FRAME_BUTTONS);

/** Makes the windows that show the shell's cards: hidden, and in a session that has no other page. */
export function createShellWindowMaker(ports: ShellWindowMakerPorts) {
  const { desktop, config, look } = ports;
  const { windowsDirectory, windowBridgeScript: bridgeScript } = config.layout;
  const session = desktop.sessions.fromPartition(PAGE_KINDS.card.session);
  applyShellWindowSessionRules(session, { windowsDirectory, development: config.development });
  const page = { session, rule: PAGE_KINDS.card, bridgeScript };
  /** A Mac's own frame has its buttons where everybody looks for them. */
  const frame = desktop.application.platform === 'darwin';

  desktop.channels.on(WINDOW_FRAME_CHANNEL, ({ sender, senderFrame }, button) => {
    const window = desktop.windows.ofPage(sender);
    // The channel alone does not say who sends: the page must run in the cards' session, and the
    // message must come from its top frame, not from one nested in it.
    const isCard = sender.session === session && senderFrame.top;
    if (window && isCard && isFrameButton(button)) pressFrame(window, button);
  });

  return Object.freeze({
    /** The file of the page that draws every card. */
    shellPage: join(windowsDirectory, 'local-window.html'),
    makeShellWindow() {
      // Title and frame follow the spread, so they win over whatever the look brings under the
      // same names.
      const made = { ...look.mainWindowLookOptions(), title, frame };
      const window = desktop.windows.create(shellWindowOptions({ look: made, page }));
      ports.onShellWindow?.(window);
      return window;
    },
    /** Lies above the open workspace and shows it through wherever the card leaves room. */
    makeOverWindow: (parent: Window) =>
      desktop.windows.create({
        ...parent.bounds(),
        parent,
        title,
        show: false,
        frame: false,
        resizable: false,
        movable: false,
        minimizable: false,
        maximizable: false,
        fullscreenable: false,
        skipTaskbar: true,
        backgroundColor: TRANSPARENT,
        page: { ...page, background: TRANSPARENT },
      }),
  });
}

/**
 * Full screen is looked at before maximized, so that one press undoes one state: a window that is
 * both leaves full screen first, and the next press restores it if it is still maximized. The last
 * three branches serve a button that is neither close nor minimize.
 */
function pressFrame(window: Window, button: FrameButton): void {
  if (button === 'close') window.close();
  else if (button === 'minimize') window.minimize();
  else if (window.isFullScreen()) window.setFullScreen(false);
  else if (window.isMaximized()) window.restore();
  else window.maximize();
}
