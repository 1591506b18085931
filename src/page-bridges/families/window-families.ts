import { isPickerRequest, isPickerRequestId } from '../../shared/contracts/display-media-picker.ts';
import { EXTERNAL_OPEN_PROTOCOL } from '../../shared/contracts/external-open.ts';
import type {
  DetachedBridge,
  DisplayMediaPickerBridge,
  DisplayScaleBridge,
  PipBridge,
  PresentationBridge,
  WindowControlsBridge,
} from '../../shared/contracts/page-bridge/window-families.ts';
import {
  DETACHED_CHANNELS,
  DISPLAY_CHANNELS,
  DISPLAY_MEDIA_PICKER_CHANNELS,
  PIP_CHANNELS,
  PRESENTATION_CHANNELS,
  WINDOW_CHANNELS,
} from '../../shared/contracts/page-window-channels.ts';
import { MAIN_WINDOW_EVENTS } from '../../shared/contracts/workspace-page-channels.ts';
import { isFiniteNumber } from '../../shared/strict-read.ts';
import { eitherOf, type MainSide, readEvent } from '../main-side.ts';

export function createWindowControlsBridge({
  request,
  send,
  event,
}: MainSide): WindowControlsBridge {
  return {
    externalOpenProtocol: EXTERNAL_OPEN_PROTOCOL,
    openExternalUrl: url => request(WINDOW_CHANNELS.openExternal, url),
    minimize: () => send(WINDOW_CHANNELS.minimize),
    maximize: () => send(WINDOW_CHANNELS.maximize),
    snapWindow: bounds => send(WINDOW_CHANNELS.snapBounds, bounds),
    spanAllDisplays: () => send(WINDOW_CHANNELS.spanAllDisplays),
    spanAllDisplaysBorderless: () => send(WINDOW_CHANNELS.spanAllDisplaysBorderless),
    spanDisplayRow: rowIndex => send(WINDOW_CHANNELS.spanDisplayRow, rowIndex),
    spanDisplayRowBorderless: rowIndex => send(WINDOW_CHANNELS.spanDisplayRowBorderless, rowIndex),
    fullscreenThisDisplay: () => send(WINDOW_CHANNELS.fullscreenThisDisplay),
    fullscreenBorderlessThisDisplay: () => send(WINDOW_CHANNELS.fullscreenBorderlessThisDisplay),
    close: () => send(WINDOW_CHANNELS.close),
    flashTaskbar: flag => send(WINDOW_CHANNELS.flashFrame, flag),
    setTaskbarProgress: fraction => send(WINDOW_CHANNELS.setProgress, fraction),
    isMaximized: () => request(WINDOW_CHANNELS.isMaximized),
    getWindowSnapMetrics: () => request(WINDOW_CHANNELS.snapMetrics),
    onSpanRefused: event(WINDOW_CHANNELS.spanRefused),
    getContentBoundsSize: () => request(WINDOW_CHANNELS.contentBoundsSize),
    getWindowScreenBounds: () => request(WINDOW_CHANNELS.screenBounds),
    onContentBoundsChanged: event(MAIN_WINDOW_EVENTS.contentBoundsChanged),
    onWindowDragStateChange: eitherOf(
      event(MAIN_WINDOW_EVENTS.dragStart),
      event(MAIN_WINDOW_EVENTS.dragEnd),
    ),
    isFullScreen: () => request(WINDOW_CHANNELS.isFullScreen),
    setFullScreen: flag => send(WINDOW_CHANNELS.setFullScreen, flag),
    onMaximizedChange: event(MAIN_WINDOW_EVENTS.maximized),
  };
}

export function createDetachedBridge({ request, send, event }: MainSide): DetachedBridge {
  return {
    openDetachedWindow: options => request(DETACHED_CHANNELS.open, options),
    reattachDetachedWindow: (liveUrl, handoff) =>
      send(DETACHED_CHANNELS.reattach, liveUrl, handoff),
    getDetachedWindowMeta: () => request(DETACHED_CHANNELS.readMeta),
    setDetachedCloseGuard: armed => send(DETACHED_CHANNELS.setCloseGuard, armed === true),
    confirmDetachedClose: () => send(DETACHED_CHANNELS.confirmClose),
    rejectDetachedClose: () => send(DETACHED_CHANNELS.rejectClose),
    onDetachedCloseRequested: event(DETACHED_CHANNELS.closeRequested),
    focusDetachedWindow: id => send(DETACHED_CHANNELS.focus, id),
    listDetachedWindows: () => request(DETACHED_CHANNELS.list),
    onDetachedClosed: event(DETACHED_CHANNELS.closed),
    onDetachedReattached: event(DETACHED_CHANNELS.reattached),
  };
}

export function createPipBridge({ request, send, event }: MainSide): PipBridge {
  return {
    openPipWindow: options => request(PIP_CHANNELS.open, options),
    closePipWindow: id => send(PIP_CHANNELS.close, id),
    focusPipWindow: id => send(PIP_CHANNELS.focus, id),
    listPipWindows: () => request(PIP_CHANNELS.list),
    setPipAlwaysOnTop: (id, flag) => send(PIP_CHANNELS.setAlwaysOnTop, id, flag),
    onPipClosed: event(PIP_CHANNELS.closed),
  };
}

export function createPresentationBridge({ request, send, event }: MainSide): PresentationBridge {
  return {
    listDisplays: () => request(PRESENTATION_CHANNELS.listDisplays),
    startPresentation: options => request(PRESENTATION_CHANNELS.start, options),
    stopPresentation: () => send(PRESENTATION_CHANNELS.stop),
    onPresentationClosed: event(PRESENTATION_CHANNELS.closed),
  };
}

export function createDisplayScaleBridge({ request, read, event }: MainSide): DisplayScaleBridge {
  return {
    display: {
      getScaleFactor: () => request(DISPLAY_CHANNELS.readScaleFactor),
      setZoomFactor: factor => request(DISPLAY_CHANNELS.setZoomFactor, factor),
      getZoomFactor: pageZoomReader(read),
      onScaleFactorChanged: event(MAIN_WINDOW_EVENTS.scaleFactorChanged),
    },
  };
}

export function createDisplayMediaPickerBridge({
  request,
  event,
}: MainSide): DisplayMediaPickerBridge {
  return {
    displayMediaPicker: {
      onRequest: readEvent(event(DISPLAY_MEDIA_PICKER_CHANNELS.request), value =>
        isPickerRequest(value) ? value : null,
      ),
      onClosed: readEvent(event(DISPLAY_MEDIA_PICKER_CHANNELS.closed), value =>
        isPickerRequestId(value) ? value : null,
      ),
      resolve: (requestId, sourceId, options) =>
        request(DISPLAY_MEDIA_PICKER_CHANNELS.resolve, requestId, sourceId, options),
    },
  };
}

/** The pixel ratio changes in the same moment as the zoom, which nobody need be asked for before. */
function pageZoomReader(read: MainSide['read']): () => number {
  let ratio: number | null = null;
  let zoom = 1;
  return () => {
    if (window.devicePixelRatio === ratio) return zoom;
    const told = read(DISPLAY_CHANNELS.readZoomFactor);
    // At a lock nobody answers.
    if (!isFiniteNumber(told) || told <= 0) return zoom;
    ratio = window.devicePixelRatio;
    zoom = told;
    return zoom;
  };
}
