/*
 * Opens small windows in the lower right corner of the workspace's display and keeps them above
 * others unless the page says otherwise. The ids, the limit and the closing come from
 * namedWindows; what is added here is the size, the place and the pinning, which a page can also
 * change later.
 */
import type { Window } from '../../platform/windows.ts';
import { smallWindows as calls } from '../../shared/contracts/page-bridge/window-families.ts';
import { isBoolean } from '../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { furtherWindows, sizeOf, WANTED_SIZE } from './further-windows.ts';
import type { GuardedWindows } from './guarded-windows.ts';
import { namedWindows } from './named-windows.ts';

/**
 * No refusal text goes with this limit, so a sixth window replaces the oldest unarmed one, or
 * joins the five when all are armed.
 */
const MAX_PIP_WINDOWS = 5;
const MINIMUM = { width: 320, height: 240 };
const USUAL = { width: 480, height: 360 };
const FROM_EDGES = 24;

/** Small windows that stay in view while the person works in others. */
export function setupPipHandlers(ground: PageModuleGround, guarded: GuardedWindows): PageModule {
  const { workspacePage } = ground;
  const { platform } = ground.desktop.application;
  const further = furtherWindows(ground, guarded);

  /** Above all others; on a Mac also in every desktop space and over full screen. */
  async function setFloatingWindowPinned(window: Window, pinned: boolean) {
    window.setAlwaysOnTop(pinned);
    if (platform === 'darwin') window.setOnAllSpaces(pinned);
    // On Linux a window in full screen covers those above all others too, once it is used.
    if (platform !== 'linux' || !pinned || !workspacePage.getMainWindow()?.isFullScreen()) return;
    // Leaving full screen takes time, and the small window may be closed meanwhile, hence the test
    // before it is focused.
    await workspacePage.toggleFullscreen();
    if (!window.isDestroyed()) window.focus();
  }

  const { onNamed, closeAll } = namedWindows(ground, further, {
    calls: {
      open: calls.openPipWindow,
      list: calls.listPipWindows,
      focus: calls.focusPipWindow,
      closed: calls.onPipClosed,
    },
    windows: new Map(),
    most: MAX_PIP_WINDOWS,
    optional: { ...WANTED_SIZE, alwaysOnTop: isBoolean },
    make({ title, alwaysOnTop = true, ...wanted }, url) {
      // A side that is not given takes the usual length, and one that is too short is raised: a
      // width of 100 becomes 320.
      const { width, height } = sizeOf(wanted, MINIMUM, USUAL);
      const area = further.workArea();
      // Measured back from the far edges: in a work area of 1920 by 1040 at 0, 0 a window of 480
      // by 360 stands at x 1416 and y 656.
      const current = further.open(url, {
        x: area.x + area.width - width - FROM_EDGES,
        y: area.y + area.height - height - FROM_EDGES,
        width,
        height,
        minWidth: MINIMUM.width,
        minHeight: MINIMUM.height,
        maximizable: false,
        alwaysOnTop,
        title,
      });
      // The option above does not cover desktop spaces or a workspace in full screen, so pinning
      // runs as well. It is not awaited, because make must return its window at once.
      if (alwaysOnTop) void setFloatingWindowPinned(current.window, true);
      further.followScale(current);
      return current;
    },
  });
  // An ordinary close, not a forced one: an armed page is asked first.
  onNamed(calls.closePipWindow, window => window.close());
  onNamed(calls.setPipAlwaysOnTop, (window, pinned) => {
    // Any other value is ignored and leaves the window as it was.
    if (isBoolean(pinned)) void setFloatingWindowPinned(window, pinned);
  });

  return Object.freeze({ name: 'picture-in-picture', closeWindows: closeAll, dispose: closeAll });
}
