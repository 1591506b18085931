import type { Window } from '../../platform/windows.ts';
import { DISPLAY_CHANNELS } from '../../shared/contracts/page-window-channels.ts';
import { MAIN_WINDOW_EVENTS } from '../../shared/contracts/workspace-page-channels.ts';
import { safely } from '../../shared/guarded.ts';
import { isFiniteNumber } from '../../shared/strict-read.ts';
import type { ManagedViews } from '../browser-views/managed-views.ts';
import { clampZoom } from '../main-window/page-size.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { shownZoom } from '../utils/zoom-range.ts';

export interface DisplayScalePorts {
  readonly views: Pick<ManagedViews, 'reapplyManagedBrowserBounds'>;
  /** The next window of the workspace begins with it. */
  readonly keepZoom: (factor: number) => unknown;
}

/** How large the workspace's page is drawn, and how finely the display below it draws. */
export function registerDisplayScaleIpc(
  { desktop: { channels, displays, windows }, gate, isTrustedShellSender }: PageModuleGround,
  { views, keepZoom }: DisplayScalePorts,
): PageModule {
  const scaleOf = (window: Window) => displays.matching(window.bounds()).scaleFactor;

  channels.handle(DISPLAY_CHANNELS.readScaleFactor, event => {
    const window = isTrustedShellSender(event) ? windows.ofPage(event.sender) : null;
    return window === null || window.isDestroyed() ? 1 : safely(() => scaleOf(window), 1);
  });
  channels.answerRead(DISPLAY_CHANNELS.readZoomFactor, ({ sender }) => sender.zoom());
  channels.handle(DISPLAY_CHANNELS.setZoomFactor, (event, wanted) => {
    if (!isTrustedShellSender(event) || !isFiniteNumber(wanted)) return false;
    return safely(() => {
      const factor = clampZoom(wanted);
      event.sender.setZoom(factor);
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
    const reason = known.some(id => !ids.includes(id))
      ? 'removed'
      : ids.some(id => !known.includes(id))
        ? 'added'
        : 'metrics';
    known = ids;
    for (const window of windows.all()) {
      const { page } = window;
      const tell = () =>
        page.send(MAIN_WINDOW_EVENTS.scaleFactorChanged, { scaleFactor: scaleOf(window), reason });
      safely(tell, undefined);
    }
  });
  return Object.freeze({ name: 'display scale' });
}
