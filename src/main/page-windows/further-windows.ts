import { ERR_ABORTED } from '../../platform/page-loads.ts';
import type { Bounds, Size, Window, WindowOptions } from '../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import type { PageCall, PageNews } from '../../shared/contracts/page-bridge/page-call.ts';
import { display } from '../../shared/contracts/page-bridge/window-families.ts';
import { isFiniteNumber, text } from '../../shared/strict-read.ts';
import { settledStep } from '../../shared/timers.ts';
import { type CurrentWindow, currentWindow } from '../main-window/current-window.ts';
import { displayRefit } from '../main-window/display-refit.ts';
import { SHELL_WINDOW_PRE_PAINT_COLOUR } from '../main-window/main-window-look.ts';
import { loadFresh, UNRESPONSIVE_RECOVERY_GRACE_MS } from '../main-window/page-recovery.ts';
import { windowZoomFactor } from '../main-window/page-size.ts';
import { PAGE_KINDS } from '../page-gate/page-kinds.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';
import { isLocalPageUrl } from '../utils/local-page.ts';
import { type Told, tellPage } from '../utils/tell-page.ts';
import type { CloseGuard } from './close-guard.ts';
import type { GuardedWindows } from './guarded-windows.ts';

const SCALE_AFTER_MOVE_MS = 150;
/** A page that is lost again so soon would only be lost once more. */
const LOST_AGAIN_MS = 60_000;
const MOST_PIXELS = 4096;
/**
 * A plain text has no script either. Every window begins with `about:blank`, and ends with it at a
 * lock.
 */
const IS_EMPTY = `location.protocol !== 'about:' && document.scripts.length === 0 &&
  !(document.body ?? document.documentElement)?.hasChildNodes()`;

/** What a page says of each further window that it wants. */
export const ROUTE = { route: text(2048) };
export const WANTED_SIZE = { width: isFiniteNumber, height: isFiniteNumber };

export interface FurtherWindow extends CurrentWindow {
  /** Asks its page before it closes. */
  readonly guard: CloseGuard;
}

export type FurtherWindows = ReturnType<typeof furtherWindows>;

/** Windows beside the workspace's own: each shows one of its pages, and goes when that page is lost. */
export function furtherWindows(ground: PageModuleGround, guarded: GuardedWindows) {
  const { desktop, gate, workspacePage, clock } = ground;
  const { application, displays, windows } = desktop;
  const { platform } = application;
  const isMac = platform === 'darwin';
  const open = new Set<Window>();
  /** A panel that is taken out of the workspace stays as large as it was. */
  const followZoom = ({ page }: Window) =>
    page.setZoom(windowZoomFactor(workspacePage.getMainWindow()));
  gate.onZoomApplied(() => [...open].forEach(followZoom));
  const refit = displayRefit({ windows: () => [...open], displays, platform, clock });

  /** Without its page a window has no button that closes it. */
  function keepPage({ window, hearPage, after }: CurrentWindow, url: string) {
    const { page } = window;
    let lostAt = Number.NEGATIVE_INFINITY;
    const load = () => loadFresh(page, url);
    const hangs = settledStep({ after }, UNRESPONSIVE_RECOVERY_GRACE_MS, page.endProcess);
    hearPage('unresponsive', () => hangs.later());
    hearPage('responsive', hangs.cancel);
    hearPage('did-fail-load', ({ errno }) => {
      if (errno !== ERR_ABORTED) window.destroy();
    });
    // A server that is just starting again answers with an empty page.
    hearPage('did-finish-load', async () => {
      if ((await page.value(IS_EMPTY).catch(() => false)) === true) window.destroy();
    });
    hearPage('process-gone', reason => {
      hangs.cancel();
      if (reason === 'clean-exit') return;
      const now = clock.elapsed();
      if (now - lostAt < LOST_AGAIN_MS) return window.destroy();
      lostAt = now;
      load();
    });
    load();
  }

  return Object.freeze({
    /** What may be covered of the display on which the workspace stands. */
    workArea(): Bounds {
      const main = workspacePage.getMainWindow();
      return (main ? displays.matching(main.bounds()) : displays.primary()).workArea;
    },
    open(url: URL, options: WindowOptions): FurtherWindow {
      const window = windows.create({
        // Their pages draw one, but for a Mac's.
        frame: isMac,
        fullscreenable: !isMac,
        backgroundColor: SHELL_WINDOW_PRE_PAINT_COLOUR,
        ...options,
        page: { rule: PAGE_KINDS.workspace },
      });
      const current = currentWindow(window, () => !window.isDestroyed(), clock);
      const guard = guarded.guard(window, clock);
      open.add(window);
      followZoom(window);
      window.on('closed', () => open.delete(window));
      current.hear('show', refit.shown);
      keepPage(current, url.href);
      return { ...current, guard };
    },
    /** Its page may draw sharper, or larger, on another display. */
    followScale({ window, hear, after }: CurrentWindow) {
      const scaleNow = () => displays.matching(window.bounds()).scaleFactor;
      let last = scaleNow();
      const moved = settledStep({ after }, SCALE_AFTER_MOVE_MS, () => {
        const scaleFactor = scaleNow();
        if (scaleFactor === last) return;
        last = scaleFactor;
        tellPage(window.page, display.onScaleFactorChanged, { scaleFactor, reason: 'move' });
      });
      hear('move', () => moved.later());
    },
    /** Kept while the workspace's page loads anew; nobody hears it once that has closed. */
    tellWorkspace<Value>(news: PageNews<Value>, ...value: Told<Value>) {
      if (workspacePage.getMainWindow()) workspacePage.dispatchToRenderer(news, ...value);
    },
  });
}

/** Throws for what is no page of the workspace. */
export function pageAddress(route: string, { channel }: PageCall): URL {
  const url = new URL(route, LOCAL_ORIGIN);
  if (isLocalPageUrl(url.href)) return url;
  throw new Error(`${channel} blocked — origin ${url.origin} does not match app origin`);
}

/** As wanted, or as usual, but never too small to use. */
export function sizeOf(wanted: Partial<Size>, least: Size, usual: Size): Size {
  const length = (side: keyof Size) =>
    Math.min(MOST_PIXELS, Math.max(least[side], Math.round(wanted[side] ?? usual[side])));
  return { width: length('width'), height: length('height') };
}
