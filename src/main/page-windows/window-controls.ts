/*
 * Answers what pages ask of their windows: the buttons they draw, placing across displays, and
 * questions about size and state. Three wrappers decide which window a request reaches: the
 * sender's own, the main one whoever asks, or the sender's own after a check that the platform can
 * span displays. Geometry is left to one shared placing object, which remembers where spread
 * windows came from. Values from a page arrive as unknown and are checked or coerced here before
 * use.
 */
import type { ChannelEvent } from '../../platform/channels.ts';
import type { Window } from '../../platform/windows.ts';
import type { PageCall } from '../../shared/contracts/page-bridge/page-call.ts';
import { shell } from '../../shared/contracts/page-bridge/shell-families.ts';
import { windowControls as calls } from '../../shared/contracts/page-bridge/window-families.ts';
import { isFiniteNumber, readMembers, whole } from '../../shared/strict-read.ts';
import { contentBoundsSizeInCssPixels } from '../main-window/page-size.ts';
import {
  MAIN_WINDOW_MIN_HEIGHT,
  MAIN_WINDOW_MIN_WIDTH,
  windowPlaces,
} from '../main-window/window-places.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { isBorderlessFullscreen } from '../utils/fullscreen-mode.ts';
import { tellPage } from '../utils/tell-page.ts';
import { groupDisplaysByRow } from './display-rows.ts';
import { type Extent, SHARE, windowPlacing } from './window-placing.ts';

type Sent = PageCall<(value: never) => void, number>;

const NO_PROGRESS = -1;
/**
 * Answered when the asking page has no window of its own, so that the page still gets numbers to
 * calculate with.
 */
const NO_WINDOW_METRICS = Object.freeze({
  minWidth: MAIN_WINDOW_MIN_WIDTH,
  minHeight: MAIN_WINDOW_MIN_HEIGHT,
  workAreaWidth: 1920,
  workAreaHeight: 1080,
  displayCount: 1,
  displayRows: [],
});
const isRowIndex = whole(0);

/** The windows have no frame: their pages draw the buttons, and each page moves its own window. */
export function registerWindowControlsIpc(ground: PageModuleGround): PageModule {
  const { desktop, workspacePage, clock } = ground;
  const { application, channels, displays, windows } = desktop;
  const { platform } = application;
  const placing = windowPlacing({ displays, places: windowPlaces(desktop), platform, clock });
  const spanSupport = getSpanModeSupport(platform);

  /** A page inside another one moves nothing. */
  function ownWindow({ sender }: ChannelEvent): Window | null {
    const window = windows.ofPage(sender);
    // Where no window was found, the comparison fails as well and null comes back; the callers
    // then do nothing or give a neutral answer.
    return window?.page === sender ? window : null;
  }

  function onOwn(call: Sent, act: (window: Window, value: unknown) => void) {
    channels.answer(call, (event, value) => {
      const window = ownWindow(event);
      if (window) act(window, value);
    });
  }

  /** Of the main window. */
  function onMain(call: Sent, act: (window: Window, value: unknown) => void) {
    // The sender is not looked at, so a page in a further window also acts on the main one.
    // Without a main window the request is dropped.
    channels.answer(call, (_, value) => {
      const window = workspacePage.getMainWindow();
      if (window) act(window, value);
    });
  }

  function onSpan(call: Sent, span: (window: Window, value: unknown) => void) {
    channels.answer(call, (event, value) => {
      const window = ownWindow(event);
      // The platform is checked before the window, so a refused page is told why even when it has
      // no window of its own.
      if (!spanSupport.supported) refuseSpan(event, call, spanSupport.reason);
      else if (window) span(window, value);
    });
  }

  onOwn(calls.minimize, window => window.minimize());
  onOwn(calls.close, window => window.close());
  onOwn(calls.maximize, window => {
    // For the main window this button toggles full screen; the others switch between maximized and
    // restored.
    if (window === workspacePage.getMainWindow()) workspacePage.toggleFullscreen();
    else if (window.isMaximized()) window.restore();
    else window.maximize();
  });
  onOwn(calls.fullscreenThisDisplay, placing.fillDisplay);
  onOwn(calls.fullscreenBorderlessThisDisplay, placing.coverDisplay);
  onOwn(calls.setFullScreen, (window, isWanted) =>
    placing.setFullScreen(window, Boolean(isWanted)),
  );

  onMain(shell.toggleFullscreen, workspacePage.toggleFullscreen);
  onMain(calls.flashTaskbar, (_, isWanted) => workspacePage.setCallAttention(Boolean(isWanted)));
  // Null, text or NaN becomes -1, which stands for no progress; a finite number is passed on as it
  // is, without a range check.
  onMain(calls.setTaskbarProgress, (window, fraction) =>
    window.setProgress(isFiniteNumber(fraction) ? fraction : NO_PROGRESS),
  );
  // A share with a missing or out-of-range member is ignored. With x 50, y 0, width 50 and height
  // 100 on a 1920 by 1040 work area at 0,0, the window lands at x 960 with a size of 960 by 1040,
  // if its minimum size allows.
  onMain(calls.snapWindow, (window, value) => {
    const share = readMembers(value, SHARE);
    if (share) placing.snap(window, share);
  });

  // Pairs the two span calls with the extent they use, so both variants get the same checks in the
  // loop below.
  const spans: readonly (readonly [all: Sent, row: Sent, extent: Extent])[] = [
    [calls.spanAllDisplays, calls.spanDisplayRow, 'work-area'],
    [calls.spanAllDisplaysBorderless, calls.spanDisplayRowBorderless, 'whole'],
  ];
  for (const [all, row, extent] of spans) {
    onSpan(all, window => placing.spanAll(window, extent));
    onSpan(row, (window, index) => {
      // An index past the last row gets through here, but spanRow then finds no row and leaves the
      // window alone.
      if (isRowIndex(index)) placing.spanRow(window, index, extent);
    });
  }

  channels.answer(calls.isMaximized, event => ownWindow(event)?.isMaximized() ?? false);
  channels.answer(calls.isFullScreen, event => {
    const window = ownWindow(event);
    return window !== null && isBorderlessFullscreen(window, platform);
  });
  channels.answer(calls.getContentBoundsSize, event =>
    contentBoundsSizeInCssPixels(ownWindow(event)),
  );
  // Answers for the main window whichever page asks, unlike its neighbours; null when there is
  // none.
  channels.answer(
    calls.getWindowScreenBounds,
    () => workspacePage.getMainWindow()?.bounds() ?? null,
  );
  channels.answer(calls.getWindowSnapMetrics, event => {
    const window = ownWindow(event);
    if (window === null) return NO_WINDOW_METRICS;
    const { width: minWidth, height: minHeight } = window.minimumSize();
    const { workArea } = displays.matching(window.bounds());
    // Rows are grouped from the same list and by the same function as in spanRow, so a position in
    // displayRows is the index that the row calls take. It holds only while the displays stay as
    // they are.
    const all = displays.all();
    // Spreading false adds nothing: spanSupport appears only where spanning is refused, and its
    // absence means that it works.
    return {
      minWidth,
      minHeight,
      workAreaWidth: workArea.width,
      workAreaHeight: workArea.height,
      displayCount: all.length,
      displayRows: groupDisplaysByRow(all).map(row => ({ displayCount: row.displays.length })),
      ...(!spanSupport.supported && { spanSupport }),
    };
  });
  return Object.freeze({ name: 'window-controls' });
}

/** On a Mac each display has desktop spaces of its own, which no window crosses. */
function getSpanModeSupport(platform: NodeJS.Platform) {
  return platform === 'darwin'
    ? ({ supported: false, reason: 'macos-separate-spaces' } as const)
    : ({ supported: true } as const);
}

function refuseSpan({ sender }: ChannelEvent, { channel }: PageCall, reason: string): void {
  // Cuts seven characters without looking at them, so a call passed here needs a channel with that
  // prefix: 'window:abc' gives 'abc'.
  const mode = channel.slice('window:'.length);
  console.warn(`[window] ${mode} refused: ${reason}`);
  tellPage(sender, calls.onSpanRefused, { mode, reason });
}
