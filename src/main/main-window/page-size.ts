import type { Size, Window } from '../../platform/windows.ts';
import { MAIN_WINDOW_EVENTS } from '../../shared/contracts/workspace-page-channels.ts';
import { safely } from '../../shared/guarded.ts';
import type { WorkspacePage } from './workspace-page.ts';

export function windowZoomFactor(window: Window | null): number {
  const factor = window && !window.isDestroyed() ? safely(window.page.zoom, 1) : 1;
  const isUsable = Number.isFinite(factor) && factor > 0;
  return isUsable ? clampZoom(factor) : 1;
}

export function clampZoom(factor: number): number {
  return Math.min(5, Math.max(0.25, factor));
}

/** As the window's page measures. */
export function contentBoundsSizeInCssPixels(window: Window | null): Size | null {
  if (window === null || window.isDestroyed()) return null;
  const { width, height } = window.bounds();
  const zoom = windowZoomFactor(window);
  return { width: Math.round(width / zoom), height: Math.round(height / zoom) };
}

/** Of all sizes that wait for the page, only the last counts. */
export function tellPageItsSize({ getMainWindow, deliver }: WorkspacePage): void {
  const size = contentBoundsSizeInCssPixels(getMainWindow());
  const channel = MAIN_WINDOW_EVENTS.contentBoundsChanged;
  if (size !== null) deliver({ key: channel, send: page => page.send(channel, size) });
}
