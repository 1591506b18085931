import type { Window } from '../../platform/windows.ts';
import type { Clock } from '../../shared/timers.ts';
import type { ViewContents } from './contents/view-contents.ts';
import type { HostedGeometry, ViewPlacement } from './view-placement.ts';
import type { ViewRecord } from './view-record.ts';
import type { ViewRegistry } from './view-registry.ts';

/** Views on their way from one window to another: they live on, unseen, for a short while. */
export interface Parking {
  parkRecord(record: ViewRecord): void;
  /** The window to which it was sent takes it, with all that its page has. */
  adoptParkedRecord(record: ViewRecord, host: Window, wishes: HostedGeometry): void;
  /** The window that parked it takes it back. */
  unpark(record: ViewRecord, host: Window): void;
}

const PARKED_VIEW_GRACE_MS = 30_000;

interface ParkingPorts {
  readonly registry: ViewRegistry;
  readonly placement: Pick<ViewPlacement, 'applyHostedGeometry'>;
  readonly contents: Pick<ViewContents, 'introduce'>;
  readonly clock: Clock;
}

export function viewParking({ registry, placement, contents, clock }: ParkingPorts): Parking {
  const ends = new WeakMap<ViewRecord, () => void>();
  const keep = (record: ViewRecord) => ends.get(record)?.();
  registry.onReleased(keep);

  return Object.freeze<Parking>({
    parkRecord(record) {
      record.host?.removeView(record.view);
      record.host = null;
      record.visible = false;
      const destroy = () => registry.destroyManagedBrowserView(record);
      ends.set(record, clock.after(PARKED_VIEW_GRACE_MS, destroy));
    },
    adoptParkedRecord(record, host, wishes) {
      keep(record);
      record.host = host;
      record.generation = registry.nextGeneration();
      placement.applyHostedGeometry(record, wishes);
      contents.introduce(record);
    },
    unpark(record, host) {
      keep(record);
      record.host = host;
      placement.applyHostedGeometry(record, { bounds: record.lastCssBounds, visible: true });
    },
  });
}
