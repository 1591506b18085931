import type { DisplayMediaPickerRequest } from '../display-media-picker.ts';
import { EXTERNAL_OPEN_PROTOCOL, type ExternalOpenReceipt } from '../external-open.ts';
import { anybody, hears, hearsEither, panels, workspace } from './page-call.ts';

interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Bounds extends Size {
  readonly x: number;
  readonly y: number;
}

/** What `anybody` does here is done to the window of the page that asks. */
export const windowControls = {
  externalOpenProtocol: EXTERNAL_OPEN_PROTOCOL,
  /** Rejects with EXTERNAL_OPEN_DENIED, EXTERNAL_OPEN_INVALID_URL or EXTERNAL_OPEN_LAUNCH_FAILED. */
  openExternalUrl: anybody.asks<(url: string) => ExternalOpenReceipt | undefined>(
    'window:open-external',
    1,
  ),
  minimize: anybody.sends('window:minimize'),
  /** The main window's way into full screen, and out again. */
  maximize: anybody.sends('window:maximize'),
  /** In hundredths of the display's work area. */
  snapWindow: workspace.sends<[bounds: Bounds]>('window:snap-bounds', 1),
  spanAllDisplays: anybody.sends('window:span-all-displays'),
  spanAllDisplaysBorderless: anybody.sends('window:span-all-displays-borderless'),
  spanDisplayRow: anybody.sends<[rowIndex: number]>('window:span-display-row', 1),
  spanDisplayRowBorderless: anybody.sends<[rowIndex: number]>(
    'window:span-display-row-borderless',
    1,
  ),
  fullscreenThisDisplay: anybody.sends('window:fullscreen-this-display'),
  fullscreenBorderlessThisDisplay: anybody.sends('window:fullscreen-borderless-this'),
  close: anybody.sends('window:close'),
  flashTaskbar: workspace.sends<[flag: boolean]>('window:flash-frame', 1),
  /** 0 to 1; below 0 takes it away. */
  setTaskbarProgress: workspace.sends<[fraction: number]>('window:set-progress', 1),
  isMaximized: anybody.asks<() => boolean>('window:is-maximized'),
  getWindowSnapMetrics: anybody.asks<() => WindowSnapMetrics>('window:get-snap-metrics'),
  onSpanRefused: hears<{ readonly mode: string; readonly reason: string }>('window:span-refused'),
  getContentBoundsSize: anybody.asks<() => Size | null>('window:get-content-bounds-size'),
  getWindowScreenBounds: workspace
    .asks<() => Bounds | null>('window:get-screen-bounds')
    .othersGet(null),
  onContentBoundsChanged: hears<Size>('window:content-bounds-changed'),
  /** True while the person drags the window. */
  onWindowDragStateChange: hearsEither('window:drag-start', 'window:drag-end'),
  isFullScreen: anybody.asks<() => boolean>('window:is-fullscreen'),
  setFullScreen: anybody.sends<[flag: boolean]>('window:set-fullscreen', 1),
  onMaximizedChange: hears<boolean>('window:maximized'),
};

/** As older pages have an address opened. */
export const openExternalUnanswered = anybody.sends<[url: string]>('window:open-external', 1);

interface WindowSnapMetrics {
  readonly minWidth: number;
  readonly minHeight: number;
  readonly workAreaWidth: number;
  readonly workAreaHeight: number;
  readonly displayCount: number;
  readonly displayRows: readonly { readonly displayCount: number }[];
  /** Only where a window cannot span displays. */
  readonly spanSupport?: unknown;
}

/** A page's route in a window of its own. */
interface FurtherWindow extends Partial<Size> {
  readonly id: string;
  readonly route: string;
  readonly title: string;
}

export interface FurtherWindowOpened {
  readonly id: string | null;
  readonly created: boolean;
  readonly error?: string;
}

export const smallWindows = {
  openPipWindow: workspace
    .asks<(options: FurtherWindow & { readonly alwaysOnTop?: boolean }) => FurtherWindowOpened>(
      'pip:open',
      1,
    )
    .othersGet(new Error('pip:open denied for untrusted sender')),
  closePipWindow: workspace.sends<[id: string]>('pip:close', 1),
  focusPipWindow: workspace.sends<[id: string]>('pip:focus', 1),
  listPipWindows: workspace.asks<() => readonly string[]>('pip:list').othersGet([]),
  setPipAlwaysOnTop: workspace.sends<[id: string, flag: boolean]>('pip:set-always-on-top', 2),
  onPipClosed: hears<string>('pip:closed'),
};

export const detachedWindows = {
  openDetachedWindow: workspace
    .asks<(options: FurtherWindow & { readonly panelMeta?: unknown }) => FurtherWindowOpened>(
      'detached:open',
      1,
    )
    .othersGet(new Error('detached:open denied for untrusted sender')),
  /** Gives this window's content back to the main window. */
  reattachDetachedWindow: panels.sends<[liveUrl?: string, handoff?: unknown]>(
    'detached:reattach',
    2,
  ),
  getDetachedWindowMeta: panels
    .asks<() => { readonly title: string; readonly panelMeta: unknown } | null>('detached:get-meta')
    .othersGet(null),
  /** While it is armed the page is asked before its window closes, whatever window that is. */
  setDetachedCloseGuard: anybody.sends<[armed: boolean]>('detached:set-close-guard', 'shaped'),
  confirmDetachedClose: anybody.sends('detached:confirm-close'),
  rejectDetachedClose: anybody.sends('detached:reject-close'),
  onDetachedCloseRequested: hears('detached:close-requested'),
  focusDetachedWindow: workspace.sends<[id: string]>('detached:focus', 1),
  listDetachedWindows: workspace.asks<() => readonly string[]>('detached:list').othersGet([]),
  onDetachedClosed: hears<string>('detached:closed'),
  /** With the window's `panelMeta`, and where it was. */
  onDetachedReattached: hears<unknown>('detached:reattached'),
};

export const presentation = {
  listDisplays: workspace
    .asks<() => readonly PresentationDisplay[]>('present:list-displays')
    .othersGet([]),
  startPresentation: workspace
    .asks<(options: PresentationOptions) => { readonly started: boolean; readonly error?: string }>(
      'present:start',
      1,
    )
    .othersGet(new Error('present:start denied for untrusted sender')),
  /** A presentation ends itself too. */
  stopPresentation: anybody.sends('present:stop'),
  onPresentationClosed: hears('presentation:closed'),
};

interface PresentationOptions {
  readonly route: string;
  readonly displayId?: number;
}

export interface PresentationDisplay {
  readonly id: number;
  readonly label: string;
  readonly bounds: Bounds;
  readonly primary: boolean;
  readonly scaleFactor: number;
}

export const display = {
  getScaleFactor: workspace.asks<() => number>('display:get-scale-factor').othersGet(1),
  setZoomFactor: workspace
    .asks<(factor: number) => boolean>('display:set-zoom-factor', 1)
    .othersGet(false),
  /** What the page itself is zoomed by. */
  getZoomFactor: anybody.reads<() => number>('display:get-zoom-factor'),
  onScaleFactorChanged: hears<{
    readonly scaleFactor: number;
    readonly reason: 'move' | 'metrics' | 'added' | 'removed';
  }>('display:scale-factor-changed'),
};

export const displayMediaPicker = {
  onRequest: hears<DisplayMediaPickerRequest>('display-media-picker:request', 'shaped'),
  /** With the id of a request that nobody waits for any more. */
  onClosed: hears<string>('display-media-picker:closed', 'shaped'),
  /** No source cancels the request. */
  resolve: workspace
    .asks<
      (
        requestId: string,
        sourceId: string | null,
        options?: { readonly includeSystemAudio?: boolean },
      ) => { readonly accepted: boolean }
    >('display-media-picker:resolve', 3)
    .othersGet({ accepted: false }),
};
