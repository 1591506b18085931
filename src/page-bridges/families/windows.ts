/*
 * Supplies the picker's events, each value checked before it is passed on, and a zoom factor that
 * is remembered between calls.
 */
import { isPickerRequest, isPickerRequestId } from '../../shared/contracts/display-media-picker.ts';
import type { Shaped } from '../../shared/contracts/page-bridge/page-call.ts';
import { display, displayMediaPicker } from '../../shared/contracts/page-bridge/window-families.ts';
import { isFiniteNumber } from '../../shared/strict-read.ts';
import { type MainSide, readEvent } from '../main-side.ts';

export function createDisplayMediaPickerBridge({
  event,
}: MainSide): Shaped<typeof displayMediaPicker> {
  const { onRequest, onClosed } = displayMediaPicker;
  return {
    onRequest: readEvent(event(onRequest), value => (isPickerRequest(value) ? value : null)),
    onClosed: readEvent(event(onClosed), value => (isPickerRequestId(value) ? value : null)),
  };
}

/** The pixel ratio changes in the same moment as the zoom, which nobody need be asked for before. */
export function createDisplayScaleBridge({ read }: MainSide): Shaped<typeof display> {
  let ratio: number | null = null;
  let zoom = 1;
  const getZoomFactor = () => {
    // If the zoom was 1 at ratio 2 and the ratio is now 2.5, the main side is asked once and its
    // answer serves until the ratio moves again.
    if (window.devicePixelRatio === ratio) return zoom;
    const told = read(display.getZoomFactor);
    // At a lock nobody answers.
    if (!isFiniteNumber(told) || told <= 0) return zoom;
    // Stored only with a usable answer: after a failed read the next call asks again, and until
    // then the last known zoom stands, 1 at first.
    ratio = window.devicePixelRatio;
    zoom = told;
    return zoom;
  };
  return { getZoomFactor };
}
