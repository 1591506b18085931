/*
 * Builds the page's members for detached windows, display scale and the media picker. bridgeOf
 * makes the full set from the rows, and the members written after its spread replace those of the
 * same name, so the spread has to come first.
 */
import { isPickerRequest, isPickerRequestId } from '../../shared/contracts/display-media-picker.ts';
import type { Bridge } from '../../shared/contracts/page-bridge/page-call.ts';
import {
  detachedWindows,
  display,
  displayMediaPicker,
} from '../../shared/contracts/page-bridge/window-families.ts';
import { isFiniteNumber } from '../../shared/strict-read.ts';
import { bridgeOf } from '../bridge-of.ts';
import { type MainSide, readEvent } from '../main-side.ts';

export function createDetachedBridge(main: MainSide): Bridge<typeof detachedWindows> {
  return {
    ...bridgeOf(detachedWindows, main),
    // Only true itself arms the guard; any other value is sent as false.
    setDetachedCloseGuard: armed =>
      main.send(detachedWindows.setDetachedCloseGuard.channel, armed === true),
  };
}

export function createDisplayScaleBridge(main: MainSide): Bridge<typeof display> {
  return { ...bridgeOf(display, main), getZoomFactor: pageZoomReader(main.read) };
}

/**
 * Both events are checked before the page hears them: a value of the wrong shape is handed to
 * readEvent as null.
 */
export function createDisplayMediaPickerBridge(main: MainSide): Bridge<typeof displayMediaPicker> {
  const { onRequest, onClosed } = displayMediaPicker;
  return {
    ...bridgeOf(displayMediaPicker, main),
    onRequest: readEvent(main.event(onRequest.channel), value =>
      isPickerRequest(value) ? value : null,
    ),
    onClosed: readEvent(main.event(onClosed.channel), value =>
      isPickerRequestId(value) ? value : null,
    ),
  };
}

/** The pixel ratio changes in the same moment as the zoom, which nobody need be asked for before. */
function pageZoomReader(read: MainSide['read']): () => number {
  // No pixel ratio equals null, so the first call asks the main side.
  let ratio: number | null = null;
  let zoom = 1;
  return () => {
    if (window.devicePixelRatio === ratio) return zoom;
    const told = read(display.getZoomFactor.channel);
    // At a lock nobody answers.
    if (!isFiniteNumber(told) || told <= 0) return zoom;
    ratio = window.devicePixelRatio;
    zoom = told;
    return zoom;
  };
}
