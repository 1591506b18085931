import { safely } from '../../shared/guarded.ts';
import type { PageDelivery } from './workspace-page.ts';

const MAX_PENDING_DISPATCH = 1000;

interface Waiting extends PageDelivery {
  /** Of the window that it was meant for; null when there was none. */
  readonly generation: number | null;
}

/** What the workspace's page is to be told once it is ready, the newest of it. */
export function waitingDeliveries() {
  let pendingDispatch: readonly Waiting[] = [];

  function keepOnly(stays: (waiting: Waiting, index: number) => boolean) {
    const gone = pendingDispatch.filter((waiting, index) => !stays(waiting, index));
    if (gone.length === 0) return;
    pendingDispatch = pendingDispatch.filter(stays);
    for (const waiting of gone) drop(waiting);
  }

  return Object.freeze({
    add(delivery: PageDelivery, generation: number | null) {
      const { key } = delivery;
      if (key !== undefined) keepOnly(waiting => waiting.key !== key);
      pendingDispatch = [...pendingDispatch, { ...delivery, generation }];
      const tooMany = pendingDispatch.length - MAX_PENDING_DISPATCH;
      if (tooMany > 0) keepOnly((_waiting, index) => index >= tooMany);
    },
    /** Null: those of every window there has been. */
    dropOf(generation: number | null) {
      keepOnly(({ generation: own }) => (generation === null ? own === null : own !== generation));
    },
    /** Nothing waits any more; what cannot be sent is dropped. */
    sendAll(send: (delivery: PageDelivery) => void) {
      const all = pendingDispatch;
      pendingDispatch = [];
      for (const waiting of all) {
        try {
          send(waiting);
        } catch {
          drop(waiting);
        }
      }
    },
  });
}

function drop({ drop }: PageDelivery) {
  if (drop) safely(drop, undefined);
}
