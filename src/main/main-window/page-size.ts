/*
 * Turns a window's bounds and its page's zoom into the size the page itself measures, and delivers
 * that to the workspace's page under one key, so that a newer size replaces one still waiting.
 */
import type { Size, Window } from '../../platform/windows.ts';
import { windowControls } from '../../shared/contracts/page-bridge/window-families.ts';
import { safely } from '../../shared/guarded.ts';
import { tellPage } from '../utils/tell-page.ts';
import type { WorkspacePage } from './workspace-page.ts';

export function windowZoomFactor(window: Window | null): number {
  const factor = window && !window.isDestroyed() ? safely(window.page.zoom, 1) : 1;
  // NaN would come through the clamp unchanged and zero would turn into 0.25, so both count as 1
  // instead.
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
  // At a zoom of 1.25, bounds of 1400 by 900 give 1120 by 720.
  return { width: Math.round(width / zoom), height: Math.round(height / zoom) };
}

/** Of all sizes that wait for the page, only the last counts. */
export function tellPageItsSize({ getMainWindow, deliver }: WorkspacePage): void {
  const size = contentBoundsSizeInCssPixels(getMainWindow());
  if (size === null) return;
  const news = windowControls.onContentBoundsChanged;
  deliver({ key: news.channel, send: page => tellPage(page, news, size) });
}
