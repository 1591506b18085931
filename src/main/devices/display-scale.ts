/*
 * Answers the page's questions about display scale and zoom, applies the zoom it asks for, and
 * tells the page of every window when the displays change. The scale is looked up anew from the
 * window's present bounds each time, since a window can move between displays. Only the set of
 * display ids is remembered, to name the reason for a change.
 */
import type { Window } from '../../platform/windows.ts';
import { display } from '../../shared/contracts/page-bridge/window-families.ts';
import { safely } from '../../shared/guarded.ts';
import { isFiniteNumber } from '../../shared/strict-read.ts';
import type { ManagedViews } from '../browser-views/managed-views.ts';
import { clampZoom } from '../main-window/page-size.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { tellPage } from '../utils/tell-page.ts';
import { shownZoom } from '../utils/zoom-range.ts';

interface DisplayScalePorts {
  readonly views: Pick<ManagedViews, 'reapplyManagedBrowserBounds'>;
  /** The next window of the workspace begins with it. */
  readonly keepZoom: (factor: number) => unknown;
}

/** How large the workspace's page is drawn, and how finely the display below it draws. */
export function registerDisplayScaleIpc(
  { desktop: { channels, displays, windows }, gate }: PageModuleGround,
  { views, keepZoom }: DisplayScalePorts,
): PageModule {
  const scaleOf = (window: Window) => displays.matching(window.bounds()).scaleFactor;

  channels.answer(display.getScaleFactor, ({ sender }) => {
    const window = windows.ofPage(sender);
    // A page without a living window, or a failed lookup, counts as an unscaled display.
    return window === null || window.isDestroyed() ? 1 : safely(() => scaleOf(window), 1);
  });
  channels.answer(display.getZoomFactor, ({ sender }) => sender.zoom());
  channels.answer(display.setZoomFactor, ({ sender }, wanted) => {
    if (!isFiniteNumber(wanted)) return false;
    // A throw in any step answers false and skips the later ones, but what was already applied
    // stays: the page may have its new zoom though the factor was not kept.
    return safely(() => {
      const factor = clampZoom(wanted);
      sender.setZoom(factor);
      views.reapplyManagedBrowserBounds();
      keepZoom(factor);
      // The shell's own windows follow the page as far as they can.
      const shown = shownZoom(factor);
      if (shown !== null) gate.recordAppliedZoom(shown);
      return true;
    }, false);
  });

  const idsNow = () => displays.all().map(({ id }) => id);
  let known = idsNow();
  displays.on('changed', () => {
    const ids = idsNow();
    // A removal outweighs an addition: from ids 1 and 2 to 1 and 3 is told as removed. The same
    // ids as before mean that only a display's properties changed.
    const reason = known.some(id => !ids.includes(id))
      ? 'removed'
      : ids.some(id => !known.includes(id))
        ? 'added'
        : 'metrics';
    known = ids;
    for (const window of windows.all()) {
      const { page } = window;
      const tell = () =>
        tellPage(page, display.onScaleFactorChanged, { scaleFactor: scaleOf(window), reason });
      // Guarded window by window, so that one failing does not keep the news from the rest.
      safely(tell, undefined);
    }
  });
  return Object.freeze({ name: 'display scale' });
}
