import type { Page } from '../../platform/pages.ts';
import type { Window } from '../../platform/windows.ts';
import { type Fields, isFiniteNumber, isRecord } from '../../shared/strict-read.ts';
import { clampZoom, windowZoomFactor } from '../main-window/page-size.ts';
import { onDocumentEnd } from '../utils/document-end.ts';
import { readCssBounds, safeBounds } from './view-bounds.ts';
import type { ViewRecord } from './view-record.ts';
import type { ViewRegistry } from './view-registry.ts';

/** Where the views of a window stand, in which order, and which of them are seen. */
export type ViewPlacement = ReturnType<typeof createViewPlacement>;

export interface HostedGeometry {
  readonly bounds?: unknown;
  readonly visible?: unknown;
  readonly zoomFactor?: unknown;
}

type Sight = 'seen' | 'covered' | 'hidden';

interface ViewPlacementPorts {
  readonly registry: Pick<ViewRegistry, 'records'>;
  readonly getMainWindow: () => Window | null;
}

export function createViewPlacement({ registry, getMainWindow }: ViewPlacementPorts) {
  const aboveMain = new Set<string>();
  /** The windows whose page covers its views, each with the end of the watch over that page. */
  const modals = new Map<Window, () => void>();
  /** The others would stand anywhere. */
  const placed = new WeakSet<ViewRecord>();
  /** The windows whose size is followed. */
  const followed = new WeakSet<Window>();
  /** A view is seen until it is told otherwise. */
  const sights = new WeakMap<ViewRecord, Sight>();

  const isOccluded = (host: Window) =>
    modals.has(host) || (aboveMain.size > 0 && host === getMainWindow());

  /** Brings what the records of a window say before the person's eyes; also views new to it. */
  function syncViewAttachmentOrder(host: Window) {
    if (host.isDestroyed()) return;
    const hosted = registry
      .records()
      .filter(record => record.host === host)
      .toSorted((a, b) => a.zIndex - b.zIndex);
    const shown = host.views();
    const isInOrder = hosted.every(({ view }, at) => shown[at] === view);
    if (!isInOrder) for (const { view } of hosted) host.addView(view);
    const wanted = isOccluded(host) ? 'covered' : 'seen';
    for (const record of hosted) {
      bring(record, record.visible && placed.has(record) ? wanted : 'hidden');
    }
  }

  function bring(record: ViewRecord, to: Sight) {
    const from = sights.get(record) ?? 'seen';
    if (from === to) return;
    sights.set(record, to);
    const { view } = record;
    // What is only covered goes on as if it were seen: a call, a film, a chat.
    if (to === 'covered') view.page.setBackgroundThrottling(false);
    view.setVisible(to === 'seen');
    if (from === 'covered') view.page.setBackgroundThrottling(true);
  }

  /** False when nothing of the view would be seen where the record says. */
  function place(record: ViewRecord): boolean {
    const { host, lastCssBounds } = record;
    if (host === null || lastCssBounds === null) return false;
    follow(host);
    const bounds = safeBounds(lastCssBounds, windowZoomFactor(host), host.bounds());
    if (bounds === null) return false;
    record.view.setBounds(bounds);
    placed.add(record);
    return true;
  }

  /** Its page may know of a new size first: what it laid by that was cut at the old one, or refused. */
  function follow(host: Window) {
    if (followed.has(host)) return;
    followed.add(host);
    host.on('resize', () => placeAnew(host));
  }

  function placeAnew(host: Window) {
    for (const record of registry.records()) if (record.host === host) place(record);
    syncViewAttachmentOrder(host);
  }

  function take(record: ViewRecord, bounds: Fields): boolean {
    const next = readCssBounds(bounds);
    if (next !== null) record.lastCssBounds = next;
    if (isFiniteNumber(bounds.zIndex)) record.zIndex = Math.round(bounds.zIndex);
    return next !== null && place(record);
  }

  function sync({ host }: ViewRecord) {
    if (host !== null) syncViewAttachmentOrder(host);
  }

  return Object.freeze({
    /** As its host's page wishes when the view comes into that window. */
    applyHostedGeometry(record: ViewRecord, { bounds, visible, zoomFactor }: HostedGeometry) {
      if (isRecord(bounds)) take(record, bounds);
      record.visible = visible === true;
      sync(record);
      if (isFiniteNumber(zoomFactor)) record.view.page.setZoom(clampZoom(zoomFactor));
    },
    /** False: nothing of it would be seen there. What was said is kept all the same. */
    setBounds(record: ViewRecord, bounds: Fields) {
      const isPlaced = take(record, bounds);
      const comesUp = bounds.visible === true && !record.visible;
      // There, once its window has the room, and not where it was before.
      if (comesUp && !isPlaced) placed.delete(record);
      if (typeof bounds.visible === 'boolean') record.visible = bounds.visible;
      sync(record);
      return isPlaced || bounds.visible === false;
    },
    setVisible(record: ViewRecord, visible: boolean) {
      record.visible = visible;
      sync(record);
    },

    /** Until nothing stands above the main window any more. */
    setManagedBrowserViewsOccluded(occluded: boolean, by: 'card' | 'picker') {
      if (occluded) aboveMain.add(by);
      else aboveMain.delete(by);
      const main = getMainWindow();
      if (main !== null) syncViewAttachmentOrder(main);
    },
    /** While the window's page shows something above its views; without an owner it ends. */
    setHostModalOcclusion(host: Window, owner: Page | null) {
      const end = () => {
        modals.get(host)?.();
        modals.delete(host);
        syncViewAttachmentOrder(host);
      };
      if (owner === null) end();
      else if (!modals.has(host)) {
        modals.set(host, onDocumentEnd(owner, end));
        syncViewAttachmentOrder(host);
      }
    },
    reapplyManagedBrowserBounds() {
      const hosts = new Set(registry.records().map(({ host }) => host));
      for (const host of hosts) if (host !== null) placeAnew(host);
    },
  });
}
