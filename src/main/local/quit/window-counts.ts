/*
 * Reduces a list of windows to one line of name=value pairs. Destroyed windows are dropped first;
 * the rest are sorted by the session partition of their page.
 */
import type { Window } from '../../../platform/windows.ts';
import {
  LOCAL_PAGE_PARTITION,
  SHELL_WINDOW_PARTITION,
} from '../../../shared/contracts/local-constants.ts';

/** Which windows are still there, in counts alone, for the log line of a quit that did not end. */
export function windowCounts(windows: readonly Window[], main: Window | null): string {
  const live = windows.filter(window => !window.isDestroyed());
  const pages = live.map(({ page }) => page);
  const count = (partition: string) =>
    pages.filter(({ session }) => session.partition === partition).length;
  const shell = count(SHELL_WINDOW_PARTITION);
  const workspace = count(LOCAL_PAGE_PARTITION);
  // `windows` counts destroyed entries too, while `other` starts from the live ones: 5 given, 1
  // destroyed, 1 shell and 2 workspace pages give windows=5 and other=1.
  const counts = {
    windows: windows.length,
    main: main === null ? 0 : 1,
    shell,
    pages: workspace,
    other: live.length - shell - workspace,
    shown: live.filter(window => window.isVisible()).length,
    crashed: pages.filter(page => page.isCrashed()).length,
    loading: pages.filter(page => page.isLoading()).length,
  };
  return Object.entries(counts)
    .map(([name, value]) => `${name}=${value}`)
    .join(' ');
}
