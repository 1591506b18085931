import type { Session } from '../../../platform/sessions.ts';
import type { ShowingCall, Window, WindowOptions, Windows } from '../../../platform/windows.ts';
import type { Log } from '../../../shared/guarded.ts';
import { pathKey } from '../../utils/path-rules.ts';
import type { PageGate } from '../page-gate.ts';
import { LocalShellProfileError } from '../shell-profile-error.ts';

/** Why a window that was to be seen is made hidden. */
export interface OtherWindowMade {
  readonly hiddenForCover: boolean;
}
export interface PageWindowMade extends OtherWindowMade {
  readonly hiddenForHold: boolean;
}

/** A window of the workspace's own that was made, unseen and empty, before there was anything to show. */
export type ReadyWindow = ReturnType<PageWindows['makeReady']>;

export type PageWindows = ReturnType<typeof createPageWindows>;

export interface PageWindowPorts {
  readonly windows: Windows;
  readonly gate: Pick<
    PageGate,
    'coverModeActive' | 'secretEntryHeld' | 'pageWindowMayBeMade' | 'lockInProgress'
  >;
  /** The session of the workspace's own pages. */
  readonly pageSession: Session;
  /** The script through which the workspace's pages reach the main side. */
  readonly pageBridgeScript: string;
  readonly platform: NodeJS.Platform;
  /** Told of every window that can show the workspace; whoever hears it shows the hidden ones later. */
  readonly onPageWindow?: ((window: Window, made: PageWindowMade) => void) | undefined;
  readonly onOtherWindow?: ((window: Window, made: OtherWindowMade) => void) | undefined;
  readonly log: Log;
}

/** The windows as everything that faces a page makes them: no lock and no cover can be forgotten. */
export function createPageWindows(ports: PageWindowPorts) {
  const { windows, gate, pageSession, platform, log } = ports;
  const bridge = pathKey(ports.pageBridgeScript, platform);

  /** By its session too: what shares the workspace's cookies can show the workspace. */
  function isPageWindow({ page }: WindowOptions) {
    const { session, bridgeScript } = page ?? {};
    return (
      session === pageSession || (!!bridgeScript && pathKey(bridgeScript, platform) === bridge)
    );
  }

  function keepsHidden(call: ShowingCall) {
    if (!gate.coverModeActive()) return false;
    log(`local-shell ${call} refused: LOCAL_PAGE_WINDOW_KEPT_HIDDEN`);
    return true;
  }

  function make(options: WindowOptions, isHidden: boolean) {
    const hidden = isHidden && { show: false };
    return windows.create({ ...options, ...hidden, secret: true, refuses: keepsHidden });
  }

  function makePageWindow(options: WindowOptions, hiddenForCover: boolean) {
    requireOpenWorkspace();
    const hiddenForHold = options.show !== false && gate.secretEntryHeld();
    const window = makeForPages(options, hiddenForHold || hiddenForCover);
    ports.onPageWindow?.(window, { hiddenForHold, hiddenForCover });
    return window;
  }

  function requireOpenWorkspace() {
    if (!gate.pageWindowMayBeMade()) refuse('LOCAL_PAGE_WINDOW_WHILE_LOCKED');
  }

  function makeForPages(options: WindowOptions, isHidden: boolean) {
    const { session = pageSession } = options.page ?? {};
    if (session !== pageSession) refuse('LOCAL_PAGE_WINDOW_OTHER_SESSION');
    const page = { ...options.page, session, bridgeScript: ports.pageBridgeScript };
    const window = make({ ...options, page }, isHidden);
    window.page.on('unload-refused', event => {
      if (gate.lockInProgress()) event.preventDefault();
    });
    return window;
  }

  return Object.freeze({
    ...windows,
    makeReady(options: WindowOptions) {
      const window = makeForPages(options, true);
      window.page.load('about:blank').catch(() => {});
      return Object.freeze({
        /** Null when it has gone; throws, as making one does, when the workspace is not open. */
        take() {
          if (window.isDestroyed()) return null;
          if (!gate.pageWindowMayBeMade()) window.destroy();
          requireOpenWorkspace();
          ports.onPageWindow?.(window, { hiddenForHold: false, hiddenForCover: false });
          return window;
        },
        /** Nobody needs it after all. */
        drop: window.destroy,
      });
    },
    create(options: WindowOptions) {
      const hiddenForCover = options.show !== false && gate.coverModeActive();
      if (isPageWindow(options)) return makePageWindow(options, hiddenForCover);
      const window = make(options, hiddenForCover);
      ports.onOtherWindow?.(window, { hiddenForCover });
      return window;
    },
  });
}

function refuse(code: 'LOCAL_PAGE_WINDOW_WHILE_LOCKED' | 'LOCAL_PAGE_WINDOW_OTHER_SESSION'): never {
  throw new LocalShellProfileError(code, 'the page windows');
}
