import type { PageEvents } from '../../platform/pages.ts';
import type { Window, WindowEvents } from '../../platform/windows.ts';
import type { Clock } from '../../shared/timers.ts';

export type CurrentWindow = ReturnType<typeof currentWindow>;

/**
 * A window as long as it is the workspace's: what it tells once another has taken its place, or
 * while it closes, is nobody's business any more.
 */
export function currentWindow(window: Window, isCurrent: () => boolean, clock: Clock) {
  return Object.freeze({
    window,
    isCurrent,
    hear<Name extends keyof WindowEvents>(
      name: Name,
      listener: (...values: WindowEvents[Name]) => void,
    ) {
      window.on(name, (...values) => {
        if (isCurrent()) listener(...values);
      });
    },
    hearPage<Name extends keyof PageEvents>(
      name: Name,
      listener: (...values: PageEvents[Name]) => void,
    ) {
      window.page.on(name, (...values) => {
        if (isCurrent()) listener(...values);
      });
    },
    after: (ms: number, run: () => void) =>
      clock.after(ms, () => {
        if (isCurrent()) run();
      }),
  });
}
