import type { Window } from '../../platform/windows.ts';
import type { Clock } from '../../shared/timers.ts';
import type { ViewContents } from './contents/view-contents.ts';
import type { HostedGeometry, ViewPlacement } from './view-placement.ts';
import type { ViewRecord } from './view-record.ts';
import type { ViewRegistry } from './view-registry.ts';

/** Views on their way from one window to another: they live on, unseen, for a short while. */
export type Parking = ReturnType<typeof viewParking>;

const PARKED_VIEW_GRACE_MS = 30_000;

interface ParkingPorts {
  readonly registry: ViewRegistry;
  readonly placement: Pick<ViewPlacement, 'applyHostedGeometry'>;
  readonly contents: Pick<ViewContents, 'introduce'>;
  readonly clock: Clock;
}

export function viewParking({ registry, placement, contents, clock }: ParkingPorts) {
  const ends = new WeakMap<ViewRecord, () => void>();
  const keep = (record: ViewRecord) => ends.get(record)?.();
  registry.onReleased(keep);

  return Object.freeze({
    parkRecord(record: ViewRecord) {
      record.host?.removeView(record.view);
      record.host = null;
      record.visible = false;
      const destroy = () => registry.destroyManagedBrowserView(record);
      ends.set(record, clock.after(PARKED_VIEW_GRACE_MS, destroy));
    },
    /** The window to which it was sent takes it, with all that its page has. */
    adoptParkedRecord(record: ViewRecord, host: Window, wishes: HostedGeometry) {
      keep(record);
      record.host = host;
      record.generation = registry.nextGeneration();
      placement.applyHostedGeometry(record, wishes);
      contents.introduce(record);
    },
    /** The window that parked it takes it back. */
    unpark(record: ViewRecord, host: Window) {
      keep(record);
      record.host = host;
      placement.applyHostedGeometry(record, { bounds: record.lastCssBounds, visible: true });
    },
  });
}
