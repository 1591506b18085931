import type { PageEvents } from '../../platform/pages.ts';
import type { Window, WindowEvents } from '../../platform/windows.ts';
import type { Clock } from '../../shared/timers.ts';

/**
 * A window as long as it is the workspace's: what it tells once another has taken its place, or
 * while it closes, is nobody's business any more.
 */
export interface CurrentWindow {
  readonly window: Window;
  isCurrent(): boolean;
  hear<Name extends keyof WindowEvents>(
    name: Name,
    listener: (...values: WindowEvents[Name]) => void,
  ): void;
  hearPage<Name extends keyof PageEvents>(
    name: Name,
    listener: (...values: PageEvents[Name]) => void,
  ): void;
  after(ms: number, run: () => void): () => void;
}

export function currentWindow(
  window: Window,
  isCurrent: () => boolean,
  clock: Clock,
): CurrentWindow {
  return Object.freeze<CurrentWindow>({
    window,
    isCurrent,
    hear(name, listener) {
      window.on(name, (...values) => {
        if (isCurrent()) listener(...values);
      });
    },
    hearPage(name, listener) {
      window.page.on(name, (...values) => {
        if (isCurrent()) listener(...values);
      });
    },
    after: (ms, run) =>
      clock.after(ms, () => {
        if (isCurrent()) run();
      }),
  });
}
