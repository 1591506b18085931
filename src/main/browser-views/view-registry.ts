import type { Window } from '../../platform/windows.ts';
import type { ManagedBrowserEvent, ViewEvent } from '../../shared/contracts/managed-browser.ts';
import { managedBrowser } from '../../shared/contracts/page-bridge/managed-browser.ts';
import { safely } from '../../shared/guarded.ts';
import { listenerList } from '../../shared/listeners.ts';
import type { Clock } from '../../shared/timers.ts';
import { tellPage } from '../utils/tell-page.ts';
import { isWordEditor, type ViewRecord } from './view-record.ts';

/** All views there are, parked ones too, from their making to their end. */
export type ViewRegistry = ReturnType<typeof createViewRegistry>;

export function createViewRegistry({ clock }: { readonly clock: Clock }) {
  const records = new Map<string, ViewRecord>();
  const released = listenerList<[ViewRecord]>();
  let lastGeneration = 0;

  const isRegistered = (record: ViewRecord) => records.get(record.id) === record;

  function releaseManagedRecord(record: ViewRecord) {
    if (!isRegistered(record)) return;
    records.delete(record.id);
    released.tell(record);
    record.host?.removeView(record.view);
  }

  function destroyManagedBrowserView(record: ViewRecord): boolean {
    if (isWordEditor(record)) return false;
    releaseManagedRecord(record);
    record.view.destroy(record.file === null ? { keptAs: record.id } : {});
    return true;
  }

  return Object.freeze({
    /** Oldest first. */
    records: () => [...records.values()],
    find: (id: string) => records.get(id) ?? null,
    /** False: it has ended, though its name may be another's by now. */
    isRegistered,
    register: (record: ViewRecord) => void records.set(record.id, record),
    nextGeneration() {
      lastGeneration += 1;
      return lastGeneration;
    },
    /** Heard by the page of its window, if it has one. */
    sendRecordEvent(record: ViewRecord, event: ViewEvent) {
      if (isRegistered(record)) tellHost(record.host, { ...event, ...marksOf(record, clock) });
    },
    /** Lets go of a view, whose page may still live; only the first call for it does anything. */
    releaseManagedRecord,
    /** Told once for each, while it still knows its host. */
    onReleased: released.add,
    /** Asks nobody. False: an open document stays. A later view of this id goes on where it was. */
    destroyManagedBrowserView,
    destroyRecordsWhere(test: (record: ViewRecord) => boolean) {
      for (const record of [...records.values()])
        if (test(record)) destroyManagedBrowserView(record);
    },
  });
}

/** What every event says of the view that it is about. */
export function marksOf({ id, generation }: ViewRecord, clock: Clock) {
  return { id, generation, timestamp: clock.now() };
}

/** A page that is gone, or has not loaded yet, misses nothing. */
export function tellHost(host: Window | null, event: ManagedBrowserEvent): void {
  if (host) safely(() => tellPage(host.page, managedBrowser.onEvent, event), undefined);
}
