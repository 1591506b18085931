import type { ChannelEvent } from '../../platform/channels.ts';
import type { Window } from '../../platform/windows.ts';
import { WINDOW_CHANNELS } from '../../shared/contracts/page-window-channels.ts';
import { TOGGLE_FULLSCREEN_CHANNEL } from '../../shared/contracts/workspace-page-channels.ts';
import { safely } from '../../shared/guarded.ts';
import { isFiniteNumber, readMembers, whole } from '../../shared/strict-read.ts';
import { contentBoundsSizeInCssPixels } from '../main-window/page-size.ts';
import {
  MAIN_WINDOW_MIN_HEIGHT,
  MAIN_WINDOW_MIN_WIDTH,
  windowPlaces,
} from '../main-window/window-places.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { isBorderlessFullscreen } from '../utils/fullscreen-mode.ts';
import { groupDisplaysByRow } from './display-rows.ts';
import { type Extent, SHARE } from './display-shares.ts';
import { windowPlacing } from './window-placing.ts';

const NO_PROGRESS = -1;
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
  const { desktop, workspacePage, isTrustedShellSender, clock } = ground;
  const { application, channels, displays, windows } = desktop;
  const { platform } = application;
  const placing = windowPlacing({ displays, places: windowPlaces(desktop), platform, clock });
  const spanSupport = getSpanModeSupport(platform);

  /** A page inside another one moves nothing. */
  function ownWindow({ sender }: ChannelEvent): Window | null {
    const window = windows.ofPage(sender);
    return window?.page === sender ? window : null;
  }

  function onOwn(channel: string, act: (window: Window, value: unknown) => void) {
    channels.on(channel, (event, value) => {
      const window = ownWindow(event);
      if (window) act(window, value);
    });
  }

  /** Of the main window, for its own page alone. */
  function onMain(channel: string, act: (window: Window, value: unknown) => void) {
    channels.on(channel, (event, value) => {
      const window = isTrustedShellSender(event) ? workspacePage.getMainWindow() : null;
      if (window) act(window, value);
    });
  }

  function onSpan(channel: string, span: (window: Window, value: unknown) => void) {
    channels.on(channel, (event, value) => {
      const window = ownWindow(event);
      if (!spanSupport.supported) refuseSpan(event, channel, spanSupport.reason);
      else if (window) span(window, value);
    });
  }

  onOwn(WINDOW_CHANNELS.minimize, window => window.minimize());
  onOwn(WINDOW_CHANNELS.close, window => window.close());
  onOwn(WINDOW_CHANNELS.maximize, window => {
    if (window === workspacePage.getMainWindow()) workspacePage.toggleFullscreen();
    else if (window.isMaximized()) window.restore();
    else window.maximize();
  });
  onOwn(WINDOW_CHANNELS.fullscreenThisDisplay, placing.fillDisplay);
  onOwn(WINDOW_CHANNELS.fullscreenBorderlessThisDisplay, placing.coverDisplay);
  onOwn(WINDOW_CHANNELS.setFullScreen, (window, isWanted) =>
    placing.setFullScreen(window, Boolean(isWanted)),
  );

  onMain(TOGGLE_FULLSCREEN_CHANNEL, workspacePage.toggleFullscreen);
  onMain(WINDOW_CHANNELS.flashFrame, (_, isWanted) =>
    workspacePage.setCallAttention(Boolean(isWanted)),
  );
  onMain(WINDOW_CHANNELS.setProgress, (window, fraction) =>
    window.setProgress(isFiniteNumber(fraction) ? fraction : NO_PROGRESS),
  );
  onMain(WINDOW_CHANNELS.snapBounds, (window, value) => {
    const share = readMembers(value, SHARE);
    if (share) placing.snap(window, share);
  });

  const spans: readonly (readonly [all: string, row: string, extent: Extent])[] = [
    [WINDOW_CHANNELS.spanAllDisplays, WINDOW_CHANNELS.spanDisplayRow, 'work-area'],
    [WINDOW_CHANNELS.spanAllDisplaysBorderless, WINDOW_CHANNELS.spanDisplayRowBorderless, 'whole'],
  ];
  for (const [all, row, extent] of spans) {
    onSpan(all, window => placing.spanAll(window, extent));
    onSpan(row, (window, index) => {
      if (isRowIndex(index)) placing.spanRow(window, index, extent);
    });
  }

  channels.handle(
    WINDOW_CHANNELS.isMaximized,
    async event => ownWindow(event)?.isMaximized() ?? false,
  );
  channels.handle(WINDOW_CHANNELS.isFullScreen, async event => {
    const window = ownWindow(event);
    return window !== null && isBorderlessFullscreen(window, platform);
  });
  channels.handle(WINDOW_CHANNELS.contentBoundsSize, async event =>
    contentBoundsSizeInCssPixels(ownWindow(event)),
  );
  channels.handle(WINDOW_CHANNELS.screenBounds, async event =>
    isTrustedShellSender(event) ? (workspacePage.getMainWindow()?.bounds() ?? null) : null,
  );
  channels.handle(WINDOW_CHANNELS.snapMetrics, async event => {
    const window = ownWindow(event);
    if (window === null) return NO_WINDOW_METRICS;
    const { width: minWidth, height: minHeight } = window.minimumSize();
    const { workArea } = displays.matching(window.bounds());
    const all = displays.all();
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
export function getSpanModeSupport(platform: NodeJS.Platform) {
  return platform === 'darwin'
    ? ({ supported: false, reason: 'macos-separate-spaces' } as const)
    : ({ supported: true } as const);
}

function refuseSpan({ sender }: ChannelEvent, channel: string, reason: string): void {
  const mode = channel.slice('window:'.length);
  console.warn(`[window] ${mode} refused: ${reason}`);
  safely(() => sender.send(WINDOW_CHANNELS.spanRefused, { mode, reason }), undefined);
}
