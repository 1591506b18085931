import { join } from 'node:path';
import { ERR_ABORTED } from '../../platform/page-loads.ts';
import type { Page } from '../../platform/pages.ts';
import type { Window } from '../../platform/windows.ts';
import { type Clock, settledStep } from '../../shared/timers.ts';
import { localBuildTimeValue } from '../utils/build-names.ts';
import type { EditorProtection } from '../work-guard/editor-protection.ts';
import type { CurrentWindow } from './current-window.ts';

/** So long a page may say nothing before its process is ended. */
export const UNRESPONSIVE_RECOVERY_GRACE_MS = 8000;
/** A page that is lost more often within this time would only be lost again. */
const CRASH_LOOP = Object.freeze({ maxReloads: 3, windowMs: 60_000 });

interface PageRecoveryPorts {
  /** The workspace's page. */
  readonly appUrl: string;
  /** The folder of what is shipped beside the program. */
  readonly resources: string;
  readonly editorProtection: EditorProtection;
  /** The page is about to be replaced. */
  readonly beforeReload: () => void;
  readonly clock: Clock;
}

/** The page that stands in for the workspace's while that cannot be had. */
export const offlinePageFile = (resources: string) => join(resources, 'offline.html');

/** A failure is told by the page's own event. */
export function loadFresh(page: Page, url: string) {
  page.load(url, { headers: { 'Cache-Control': 'no-cache', Pragma: 'no-cache' } }).catch(() => {});
}

/** Brings the workspace's page back after it was lost, though never again and again. */
export function pageRecovery(ports: PageRecoveryPorts) {
  const { appUrl, editorProtection, beforeReload, clock } = ports;
  const { preserveManagedEditorsBeforeRecovery: mayReplace } = editorProtection;
  const offlinePage = offlinePageFile(ports.resources);
  /** Of the automatic reloads; it outlives a replaced window. */
  let rendererReloadTimestamps: readonly number[] = [];

  const load = ({ page }: Window) => loadFresh(page, appUrl);

  function reloadMainContent(window: Window) {
    if (editorProtection.blockManagedEditorHostReload(window)) return;
    beforeReload();
    load(window);
  }

  /** `byHand`: the page waits for the person, and does not try by itself. */
  function loadOfflinePage(window: Window, { byHand = false } = {}) {
    if (!mayReplace(window)) return;
    beforeReload();
    const query = {
      appName: localBuildTimeValue('DESKTOP_APP_NAME'),
      appUrl,
      ...(byHand && { byHand: '' }),
    };
    window.page.loadFile(offlinePage, { query }).catch(() => {});
  }

  function recoverFromRendererLoss(window: Window, cause: string) {
    if (!mayReplace(window)) return;
    const now = clock.elapsed();
    const recent = rendererReloadTimestamps.filter(time => now - time < CRASH_LOOP.windowMs);
    if (recent.length < CRASH_LOOP.maxReloads) {
      rendererReloadTimestamps = [...recent, now];
      console.warn(
        `[resilience] auto-reloading main content (cause=${cause}, reloads-in-window=${rendererReloadTimestamps.length})`,
      );
      reloadMainContent(window);
    } else {
      console.error(
        `[resilience] crash-loop cap hit (cause=${cause}) — showing offline page instead of hot-looping`,
      );
      loadOfflinePage(window, { byHand: true });
    }
  }

  return Object.freeze({
    load,
    reloadMainContent,
    watch(current: CurrentWindow) {
      const { window, hearPage } = current;
      let cause: string | null = null;
      const recovery = settledStep(current, UNRESPONSIVE_RECOVERY_GRACE_MS, () => {
        if (!mayReplace(window)) return;
        // A new load would wait for the same process.
        cause = 'unresponsive';
        window.page.endProcess();
      });
      hearPage('process-gone', (reason, exitCode) => {
        recovery.cancel();
        console.error(`[resilience] page process gone reason=${reason} exitCode=${exitCode}`);
        if (reason !== 'clean-exit') recoverFromRendererLoss(window, cause ?? `crash:${reason}`);
        cause = null;
      });
      hearPage('unresponsive', () => {
        console.warn('[resilience] renderer unresponsive — arming recovery reload');
        recovery.later();
      });
      hearPage('responsive', () => {
        // Whoever waited for it is told so too when it was ended.
        if (cause !== null) return;
        recovery.cancel();
        console.warn('[resilience] renderer responsive again — recovery cancelled');
      });
      hearPage('did-fail-load', ({ errno, url }) => {
        if (errno === ERR_ABORTED) return;
        const isOfflinePage = url.startsWith('file:');
        const then = isOfflinePage ? '' : ' — showing offline page';
        console.warn(`[resilience] page load failed ${errno} for ${url}${then}`);
        if (!isOfflinePage) loadOfflinePage(window);
      });
      // Only what the main side loads is let into the workspace; a page from a file is not.
      hearPage('will-navigate', event => {
        if (!window.page.url().startsWith('file:')) return;
        event.preventDefault();
        if (event.url === appUrl) reloadMainContent(window);
      });
    },
  });
}
