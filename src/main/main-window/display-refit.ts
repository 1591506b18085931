import type { Displays } from '../../platform/displays.ts';
import type { Bounds, Window } from '../../platform/windows.ts';
import { type Clock, wait } from '../../shared/timers.ts';
import {
  enterBorderlessFullscreen,
  fillsDisplay,
  isBorderlessFullscreen,
} from '../utils/fullscreen-mode.ts';
import { hasLeftFullScreen, placeForGood } from './full-screen.ts';
import { planDisplayRefit } from './refit-plan.ts';

const DISPLAYS_SETTLE_MS = 300;
const SETTLED_MS = 250;

interface DisplayRefitPorts {
  /** Those that the person works in, if there are any. */
  readonly windows: () => readonly (Window | null)[];
  readonly displays: Displays;
  readonly platform: NodeJS.Platform;
  readonly clock: Clock;
}

/** Brings windows back where a changed display has no room for it any more. */
export function displayRefit({ windows, displays, platform, clock }: DisplayRefitPorts) {
  const laying = new WeakSet<Window>();
  let cancel = () => {};

  /** One that nobody sees waits until it is shown: it could not fill the screen again. */
  async function refitToDisplay(window: Window | null, reason: string): Promise<void> {
    if (!window?.isVisible() || window.isMinimized() || laying.has(window)) return;
    const now = window.bounds();
    const plan = planDisplayRefit(now, displays.all(), displays.matching(now));
    if (plan === null) return;
    const { target, overhang, display } = plan;
    console.warn(
      `[window-refit] ${reason}: window ${now.width}×${now.height} hangs ${overhang.x}×${overhang.y} DIP past its display (${display.bounds.width}×${display.bounds.height} ×${display.scaleFactor}) — re-fitting to ${target.width}×${target.height} @ ${target.x},${target.y}`,
    );
    laying.add(window);
    // It may be gone after any wait: nobody has to lay it any more.
    await lay(window, target).catch(() => {});
    laying.delete(window);
  }

  async function lay(window: Window, target: Bounds) {
    const fillsScreen = isBorderlessFullscreen(window, platform);
    if (fillsScreen && !(await hasLeftFullScreen(window, clock))) return;
    const isMaximized = window.isMaximized();
    if (isMaximized) window.restore();
    await placeForGood(window, target, clock);
    if (fillsScreen) enterBorderlessFullscreen(window, platform);
    else if (isMaximized) window.maximize();
    await wait(clock, SETTLED_MS);
  }

  function refitSoon(reason: string) {
    cancel();
    cancel = clock.after(DISPLAYS_SETTLE_MS, () => {
      for (const window of windows()) void refitToDisplay(window, reason);
    });
  }
  displays.on('changed', () => refitSoon('displays-changed'));

  return Object.freeze({
    refitSoon,
    /** Its display may have gone while nobody saw it. One that fills a display was laid there just now. */
    shown() {
      // Beside a change of the displays that is still to be looked at.
      clock.after(DISPLAYS_SETTLE_MS, () => {
        for (const window of windows()) {
          if (window && !fillsDisplay(window, platform)) void refitToDisplay(window, 'shown');
        }
      });
    },
  });
}
