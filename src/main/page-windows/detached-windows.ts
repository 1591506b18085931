/*
 * Answers the workspace page's calls to move a panel into a window of its own and to fold it back.
 * Opening, listing and focusing run through namedWindows, which calls make for a new window and
 * keeps its entry in the shared table; the calls for metadata and reattaching search that table by
 * the sender's page. Calls about closing go to the sender's guard. Bounds are stored per kind of
 * route as a window moves and read when the next such panel opens. Reattaching joins the kept
 * metadata with the live address and checked browser tabs, tells the workspace, then closes the
 * window.
 */
import type { Bounds } from '../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import type { PageCall } from '../../shared/contracts/page-bridge/page-call.ts';
import {
  detachedWindows,
  windowControls,
} from '../../shared/contracts/page-bridge/window-families.ts';
import { safely } from '../../shared/guarded.ts';
import {
  type Fields,
  type Guard,
  isFiniteNumber,
  isRecord,
  listOf,
  readMembers,
  text,
  whole,
} from '../../shared/strict-read.ts';
import { settledStep } from '../../shared/timers.ts';
import type { ManagedViews } from '../browser-views/managed-views.ts';
import type { CurrentWindow } from '../main-window/current-window.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { fillsDisplay } from '../utils/fullscreen-mode.ts';
import { isLocalPageUrl } from '../utils/local-page.ts';
import { inMiddleOf, inside, intersectionArea } from '../utils/rectangles.ts';
import { showAndFocus } from '../utils/show-and-focus.ts';
import { tellPage } from '../utils/tell-page.ts';
import type { CloseGuard } from './close-guard.ts';
import type { DetachedEntry, DetachedTable } from './detached-table.ts';
import { furtherWindows, sizeOf, WANTED_SIZE } from './further-windows.ts';
import type { GuardedWindows } from './guarded-windows.ts';
import { namedWindows, type WantedWindow } from './named-windows.ts';

const MAX_DETACHED_WINDOWS = 8;
const MAX_META_LENGTH = 262_144;
const BOUNDS_AFTER_MOVE_MS = 400;
const MINIMUM = { width: 400, height: 300 };
const USUAL = { width: 900, height: 680 };

/**
 * Tests only that the value can be written as JSON of at most 262,144 code units, not what it
 * holds, so reattachPanelMeta has to ask for itself whether it is a record.
 */
const isPanelMeta: Guard<unknown> = (value): value is unknown =>
  isShortJson(value, MAX_META_LENGTH);
const OPTIONAL = { ...WANTED_SIZE, panelMeta: isPanelMeta };
/**
 * A stored place needs all four numbers; without one of them savedBounds gives null and the panel
 * opens in the middle.
 */
const PLACE = { x: isFiniteNumber, y: isFiniteNumber, ...WANTED_SIZE };
type Wanted = WantedWindow<typeof OPTIONAL>;

interface DetachedWindowPorts {
  readonly table: DetachedTable;
  readonly views: Pick<
    ManagedViews,
    'registerManagedBrowserHostWindow' | 'destroyManagedBrowserViewsForWindow'
  >;
  readonly guarded: GuardedWindows;
}

/** Panels of the workspace's page in windows of their own, which fold back into it. */
export function setupDetachedHandlers(
  ground: PageModuleGround,
  { table, views, guarded }: DetachedWindowPorts,
): PageModule {
  const { desktop } = ground;
  const { application, channels, displays, stores } = desktop;
  const further = furtherWindows(ground, guarded);
  const openStore = () => stores.open({ name: 'detached-window-bounds' });

  function make({ title, panelMeta, ...wanted }: Wanted, url: URL): DetachedEntry {
    // Taken from the route and not from the window's id: two open panels of one kind share a
    // record, and the one written last wins.
    const key = persistKeyForRoute(url);
    // A stored place wins over the size that the page asked for. Without one, a missing side
    // becomes 900 or 680, and a side below 400 or 300 is raised to that.
    const current = further.open(url, {
      ...(savedBounds(key) ?? inMiddleOf(further.workArea(), sizeOf(wanted, MINIMUM, USUAL))),
      minWidth: MINIMUM.width,
      minHeight: MINIMUM.height,
      title,
    });
    const { window, guard } = current;
    keepBounds(current, key);
    current.hearPage('title-changed', name => {
      // What a page is called before it stands there says nothing of what it holds.
      if (!window.page.isLoading()) window.setTitle(name);
    });
    further.followScale(current);
    const tellMaximized = (isMaximized: boolean) => () =>
      tellPage(window.page, windowControls.onMaximizedChange, isMaximized);
    current.hear('maximize', tellMaximized(true));
    current.hear('unmaximize', tellMaximized(false));
    // The host registration and the embedded views belong to this one window, so its closing ends
    // both, whether the person, the page or closeAll caused it.
    const unregisterHost = views.registerManagedBrowserHostWindow(window);
    window.on('closed', () => {
      unregisterHost();
      views.destroyManagedBrowserViewsForWindow(window.id);
    });
    return { window, title, panelMeta, guard };
  }

  /** On the display where it stood; on the main one when that is gone. */
  function savedBounds(key: string): Bounds | null {
    const saved = readMembers(openStore().get(key), PLACE);
    if (saved === null) return null;
    // The display found need not touch the saved place, so the overlap decides. With a single
    // display of 1920 by 1080 at 0, 0, a place at x 2000 overlaps by nothing and moves to the main
    // work area, while one at x 1900 and y 100 still counts as there.
    const { bounds, workArea } = displays.matching(saved);
    const isThere = intersectionArea(bounds, saved) > 0;
    return inside(isThere ? workArea : displays.primary().workArea, saved);
  }

  function keepBounds({ window, hear, after }: CurrentWindow, key: string) {
    const changed = settledStep({ after }, BOUNDS_AFTER_MOVE_MS, () => {
      // Asked when the delay has run out, not when the window moved. A minimized window or one
      // that fills its display leaves the record alone, so the last ordinary place survives for
      // the next panel.
      if (window.isMinimized() || fillsDisplay(window, application.platform)) return;
      openStore().set(key, window.bounds());
    });
    hear('move', () => changed.later());
    hear('resize', () => changed.later());
  }

  /** For the page of any further window, about that window. */
  function onGuarded(call: PageCall, act: (guard: CloseGuard, value: unknown) => void) {
    channels.answer(call, (event, value) => {
      // The guard is found by the page that speaks, never by an id it sends, so a page can only
      // arm or close its own window. A sender without a guard is ignored.
      const guard = guarded.guardOf(event);
      if (guard !== null) act(guard, value);
    });
  }

  // The map is the table's own: what namedWindows adds or removes is at once what ofPage finds.
  // With eight windows standing, a ninth closes the oldest unarmed one, or is refused when all
  // eight are armed.
  const { closeAll } = namedWindows(ground, further, {
    calls: {
      open: detachedWindows.openDetachedWindow,
      list: detachedWindows.listDetachedWindows,
      focus: detachedWindows.focusDetachedWindow,
      closed: detachedWindows.onDetachedClosed,
    },
    windows: table.entries,
    most: MAX_DETACHED_WINDOWS,
    tooMany: 'Too many detached windows',
    optional: OPTIONAL,
    make,
  });
  channels.answer(detachedWindows.getDetachedWindowMeta, ({ sender }) => {
    const entry = table.ofPage(sender);
    return entry && { title: entry.title, panelMeta: entry.panelMeta };
  });
  // Anything but true disarms the guard, and the window then closes without a question.
  onGuarded(detachedWindows.setDetachedCloseGuard, (guard, armed) => guard.arm(armed === true));
  onGuarded(detachedWindows.confirmDetachedClose, guard => guard.force());
  // Also cancels the waiting reply timer, which would otherwise force the window shut after 45
  // seconds.
  onGuarded(detachedWindows.rejectDetachedClose, guard => guard.stay());
  channels.answer(detachedWindows.reattachDetachedWindow, ({ sender }, liveAddress, handOff) => {
    const entry = table.ofPage(sender);
    const main = ground.workspacePage.getMainWindow();
    // Nobody would take the panel back.
    if (entry === null || main === null) return;
    const { panelMeta, guard } = entry;
    // Put together and sent before the window is forced shut, so the workspace is told of the
    // returning panel ahead of the news that its window closed.
    const meta = reattachPanelMeta(panelMeta, liveAddress, handOff);
    further.tellWorkspace(detachedWindows.onDetachedReattached, meta);
    // Put away, it would take along what the person is just using.
    showAndFocus(main);
    // Forced, because an armed guard would ask the page about a panel that the workspace has
    // already been given.
    guard.force();
  });

  // Both names may be called in turn: closeAll empties the map first, so a second call finds
  // nothing to close.
  return Object.freeze({ name: 'detached windows', closeWindows: closeAll, dispose: closeAll });
}

/** Panels of one kind come up where the last of them stood. */
function persistKeyForRoute({ pathname, searchParams }: URL): string {
  const shown = searchParams.get('src');
  if (shown === null) return pathname;
  // Only the path of the shown address counts: for /panel?src=/files/a the key is /files/a, and a
  // query inside src would be dropped. An address that cannot be parsed serves as the key
  // unchanged.
  return safely(() => new URL(shown, LOCAL_ORIGIN).pathname, shown);
}

/** What the workspace's page gave, with where the panel is by now and what it shows from outside. */
function reattachPanelMeta(panelMeta: unknown, liveAddress: unknown, handOff: unknown): unknown {
  // Metadata that is no record has no place for further members and goes back as it came, without
  // address or tabs.
  if (!isRecord(panelMeta)) return panelMeta;
  const url = typeof liveAddress === 'string' ? ownPath(liveAddress) : null;
  const handoff = normalizeBrowserHandoff(handOff);
  // Later members win, so a live address replaces a url in the metadata. Where one is null, its
  // condition spreads false, which adds nothing and leaves the older member standing.
  return { ...panelMeta, ...(url !== null && { url }), ...(handoff !== null && { handoff }) };
}

function ownPath(address: string): string | null {
  // Tested first because the URL constructor throws on what it cannot parse.
  if (address === '' || !URL.canParse(address, LOCAL_ORIGIN)) return null;
  const { href, pathname, search, hash } = new URL(address, LOCAL_ORIGIN);
  // The origin is left out, so the workspace gets a path with its query and hash; an address
  // elsewhere gives null and the old url stays.
  return isLocalPageUrl(href) ? pathname + search + hash : null;
}

const MAX_HANDOFF_JSON_BYTES = 65_536;
const MAX_HANDOFF_TABS = 32;

const TAB = {
  nativeHostId: text(120, { pattern: /^[A-Za-z0-9_.:-]+$/ }),
  url: text(4096),
};
const DETAILS: readonly (readonly [name: string, isDetail: Guard<string>])[] = [
  ['title', text(512, { least: 0 })],
  ['displayUrl', text(4096, { least: 0 })],
  ['favicon', text(2048, { least: 0 })],
];
const isWhole = whole(Number.MIN_SAFE_INTEGER);
const isTab: Guard<Fields> = (value): value is Fields => readMembers(value, TAB) !== null;
const areTabs = listOf(isTab, MAX_HANDOFF_TABS);

/** The pages from outside that a panel showed, for the workspace to go on with; null on any doubt. */
function normalizeBrowserHandoff(value: unknown) {
  if (!isRecord(value) || !isShortJson(value, MAX_HANDOFF_JSON_BYTES)) return null;
  const { tabs, activeIndex } = value;
  // One list that fails the check, or an empty one, drops the whole hand-off; from here on, last
  // is at least 0.
  if (!areTabs(tabs) || tabs.length === 0) return null;
  const last = tabs.length - 1;
  // The index is held within the list: with three tabs, 7 becomes 2 and -1 becomes 0. One that is
  // no whole number counts as 0 and does not cost the tabs.
  return {
    tabs: tabs.map(tab => ({ ...readMembers(tab, TAB), ...detailsOf(tab) })),
    activeIndex: isWhole(activeIndex) ? Math.min(last, Math.max(0, activeIndex)) : 0,
  };
}

/** A tab without its picture is still a tab. */
function detailsOf(tab: Fields): Fields {
  // Each detail is judged alone, so a favicon that fails its guard is left out while the title
  // beside it stays.
  return Object.fromEntries(
    DETAILS.filter(([name, isDetail]) => isDetail(tab[name])).map(([name]) => [name, tab[name]]),
  );
}

/** Counted in UTF-16 code units; what no JSON says is none. */
function isShortJson(value: unknown, most: number): boolean {
  // Stringify throws on a cycle or a BigInt and returns undefined for a function; both end as
  // undefined here and so as false.
  const json = safely<string | undefined>(() => JSON.stringify(value), undefined);
  return json !== undefined && json.length <= most;
}
