import type { DisplayMediaPickerRequest } from '../display-media-picker.ts';
import type { EXTERNAL_OPEN_PROTOCOL, ExternalOpenReceipt } from '../external-open.ts';
import type { PageEvent } from './page-event.ts';

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Bounds extends Size {
  readonly x: number;
  readonly y: number;
}

export interface WindowControlsBridge {
  readonly externalOpenProtocol: typeof EXTERNAL_OPEN_PROTOCOL;
  /** Rejects with EXTERNAL_OPEN_DENIED, EXTERNAL_OPEN_INVALID_URL or EXTERNAL_OPEN_LAUNCH_FAILED. */
  openExternalUrl(url: string): Promise<ExternalOpenReceipt | undefined>;
  minimize(): void;
  /** The main window's way into full screen, and out again. */
  maximize(): void;
  /** In hundredths of the display's work area. */
  snapWindow(bounds: Bounds): void;
  spanAllDisplays(): void;
  spanAllDisplaysBorderless(): void;
  spanDisplayRow(rowIndex: number): void;
  spanDisplayRowBorderless(rowIndex: number): void;
  fullscreenThisDisplay(): void;
  fullscreenBorderlessThisDisplay(): void;
  close(): void;
  flashTaskbar(flag: boolean): void;
  /** 0 to 1; below 0 takes it away. */
  setTaskbarProgress(fraction: number): void;
  isMaximized(): Promise<boolean>;
  getWindowSnapMetrics(): Promise<WindowSnapMetrics>;
  readonly onSpanRefused: PageEvent<{ readonly mode: string; readonly reason: string }>;
  getContentBoundsSize(): Promise<Size | null>;
  getWindowScreenBounds(): Promise<Bounds | null>;
  readonly onContentBoundsChanged: PageEvent<Size>;
  /** True while the person drags the window. */
  readonly onWindowDragStateChange: PageEvent<boolean>;
  isFullScreen(): Promise<boolean>;
  setFullScreen(flag: boolean): void;
  readonly onMaximizedChange: PageEvent<boolean>;
}

export interface WindowSnapMetrics {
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

interface FurtherWindowOpened {
  readonly id: string | null;
  readonly created: boolean;
  readonly error?: string;
}

export interface DetachedBridge {
  openDetachedWindow(
    options: FurtherWindow & { readonly panelMeta?: unknown },
  ): Promise<FurtherWindowOpened>;
  /** Gives this window's content back to the main window. */
  reattachDetachedWindow(liveUrl?: string, handoff?: unknown): void;
  getDetachedWindowMeta(): Promise<{
    readonly title: string;
    readonly panelMeta: unknown;
  } | null>;
  /** While it is armed the page is asked before its window closes. */
  setDetachedCloseGuard(armed: boolean): void;
  confirmDetachedClose(): void;
  rejectDetachedClose(): void;
  readonly onDetachedCloseRequested: PageEvent;
  focusDetachedWindow(id: string): void;
  listDetachedWindows(): Promise<readonly string[]>;
  readonly onDetachedClosed: PageEvent<string>;
  /** With the window's `panelMeta`, and where it was. */
  readonly onDetachedReattached: PageEvent<unknown>;
}

export interface PipBridge {
  openPipWindow(
    options: FurtherWindow & { readonly alwaysOnTop?: boolean },
  ): Promise<FurtherWindowOpened>;
  closePipWindow(id: string): void;
  focusPipWindow(id: string): void;
  listPipWindows(): Promise<readonly string[]>;
  setPipAlwaysOnTop(id: string, flag: boolean): void;
  readonly onPipClosed: PageEvent<string>;
}

export interface PresentationBridge {
  listDisplays(): Promise<readonly PresentationDisplay[]>;
  startPresentation(options: {
    readonly route: string;
    readonly displayId?: number;
  }): Promise<{ readonly started: boolean; readonly error?: string }>;
  stopPresentation(): void;
  readonly onPresentationClosed: PageEvent;
}

export interface PresentationDisplay {
  readonly id: number;
  readonly label: string;
  readonly bounds: Bounds;
  readonly primary: boolean;
  readonly scaleFactor: number;
}

export interface DisplayScaleBridge {
  readonly display: {
    getScaleFactor(): Promise<number>;
    setZoomFactor(factor: number): Promise<boolean>;
    /** What the page itself is zoomed by. */
    getZoomFactor(): number;
    readonly onScaleFactorChanged: PageEvent<{
      readonly scaleFactor: number;
      readonly reason: 'move' | 'metrics' | 'added' | 'removed';
    }>;
  };
}

export interface DisplayMediaPickerBridge {
  readonly displayMediaPicker: {
    readonly onRequest: PageEvent<DisplayMediaPickerRequest>;
    /** With the id of a request that nobody waits for any more. */
    readonly onClosed: PageEvent<string>;
    /** No source cancels the request. */
    resolve(
      requestId: string,
      sourceId: string | null,
      options?: { readonly includeSystemAudio?: boolean },
    ): Promise<{ readonly accepted: boolean }>;
  };
}
