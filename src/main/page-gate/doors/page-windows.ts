import type { PageOptions } from '../../../platform/pages.ts';
import type { Sessions } from '../../../platform/sessions.ts';
import type { ShowingCall, Window, WindowOptions, Windows } from '../../../platform/windows.ts';
import { LOCAL_PAGE_PARTITION } from '../../../shared/contracts/local-constants.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { PageGate } from '../page-gate.ts';
import type { PageKind } from '../page-kinds.ts';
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

/** What a page is decides its session, and where it may go. */
export interface KnownPage extends PageOptions {
  readonly rule: PageKind;
}

export interface PageWindowOptions extends WindowOptions {
  readonly page: KnownPage;
}

export interface PageWindowPorts {
  readonly windows: Windows;
  readonly sessions: Pick<Sessions, 'fromPartition'>;
  readonly gate: Pick<
    PageGate,
    'coverModeActive' | 'secretEntryHeld' | 'pageWindowMayBeMade' | 'lockInProgress'
  >;
  /** The script through which the workspace's pages reach the main side. */
  readonly pageBridgeScript: string;
  /** Told of every window that can show the workspace; whoever hears it shows the hidden ones later. */
  readonly onPageWindow?: ((window: Window, made: PageWindowMade) => void) | undefined;
  readonly onOtherWindow?: ((window: Window, made: OtherWindowMade) => void) | undefined;
  readonly log: Log;
}

/** The windows as everything that faces a page makes them: no lock and no cover can be forgotten. */
export function createPageWindows(ports: PageWindowPorts) {
  const { windows, sessions, gate, log } = ports;

  /** What shares the workspace's cookies can show the workspace. */
  const isPageWindow = ({ page }: PageWindowOptions) => page.rule.session === LOCAL_PAGE_PARTITION;

  /** Returns true while the workspace is locked, being locked, or covered by a PIN card. */
  function keepsHidden(call: ShowingCall) {
    if (gate.pageWindowMayBeMade() && !gate.coverModeActive()) return false;
    log(`local-shell ${call} refused: LOCAL_PAGE_WINDOW_KEPT_HIDDEN`);
    return true;
  }

  function make(options: PageWindowOptions, isHidden: boolean) {
    const { session: partition } = options.page.rule;
    const session = partition !== null && { session: sessions.fromPartition(partition) };
    return windows.create({
      ...options,
      ...(isHidden && { show: false }),
      page: { ...options.page, ...session },
      secret: true,
      refuses: keepsHidden,
    });
  }

  function makePageWindow(options: PageWindowOptions, hiddenForCover: boolean) {
    requireOpenWorkspace();
    const hiddenForHold = options.show !== false && gate.secretEntryHeld();
    const window = makeForPages(options, hiddenForHold || hiddenForCover);
    ports.onPageWindow?.(window, { hiddenForHold, hiddenForCover });
    return window;
  }

  function requireOpenWorkspace() {
    if (gate.pageWindowMayBeMade()) return;
    throw new LocalShellProfileError('LOCAL_PAGE_WINDOW_WHILE_LOCKED', 'the page windows');
  }

  function makeForPages(options: PageWindowOptions, isHidden: boolean) {
    const page = { ...options.page, bridgeScript: ports.pageBridgeScript };
    const window = make({ ...options, page }, isHidden);
    window.page.on('unload-refused', event => {
      if (gate.lockInProgress()) event.preventDefault();
    });
    return window;
  }

  return Object.freeze({
    ...windows,
    makeReady(options: PageWindowOptions) {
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
    create(options: PageWindowOptions) {
      const hiddenForCover = options.show !== false && gate.coverModeActive();
      if (isPageWindow(options)) return makePageWindow(options, hiddenForCover);
      const window = make(options, hiddenForCover);
      ports.onOtherWindow?.(window, { hiddenForCover });
      return window;
    },
  });
}
