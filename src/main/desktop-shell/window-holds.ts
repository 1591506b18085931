import type { Window } from '../../platform/windows.ts';
import type { Log } from '../../shared/guarded.ts';
import { listenerList } from '../../shared/listeners.ts';
import { once } from '../../shared/queues.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import type { Release } from './window-ports.ts';

interface WindowHoldPorts {
  readonly gate: Pick<PageGate, 'lockInProgress'>;
  /** The card above the workspace, for whoever names no other. */
  readonly overWindow: () => Window | null;
  readonly mainWindow: () => Window | null;
  readonly log: Log;
}

export type WindowHolds = ReturnType<typeof windowHolds>;

/** What a window above the workspace holds back beneath it; nothing outlives that window. */
export function windowHolds({ gate, overWindow, mainWindow, log }: WindowHoldPorts) {
  const holds = new Set<{ readonly owner: Window; readonly release: Release }>();
  const watched = new WeakSet<Window>();
  const released = listenerList();

  function watch(owner: Window) {
    if (watched.has(owner)) return;
    watched.add(owner);
    const ended = () => endHoldsOf(owner);
    owner.on('closed', ended);
    owner.page.on('destroyed', ended);
    owner.page.on('process-gone', ended);
  }

  function endHoldsOf(owner: Window) {
    const own = [...holds].filter(hold => hold.owner === owner);
    for (const hold of own) {
      holds.delete(hold);
      hold.release();
    }
    released.tell();
    if (own.length > 0 && !gate.lockInProgress()) mainWindow()?.setEnabled(true);
  }

  function refuse(code: 'LOCAL_HOLD_WITHOUT_OVER_WINDOW' | 'LOCAL_HOLD_DURING_LOCK') {
    log(`local-shell hold refused: ${code}`);
    return null;
  }

  return Object.freeze({
    /** Null, once the log knows why, when nothing may be held. */
    take(given: Window | undefined, acquire: () => Release): Release | null {
      const owner = given ?? overWindow();
      if (owner === null || owner.isDestroyed()) return refuse('LOCAL_HOLD_WITHOUT_OVER_WINDOW');
      if (gate.lockInProgress()) return refuse('LOCAL_HOLD_DURING_LOCK');
      watch(owner);
      const hold = { owner, release: acquire() };
      holds.add(hold);
      return once(() => {
        if (!holds.delete(hold)) return;
        hold.release();
        released.tell();
      });
    },
    dropAll() {
      const dropped = [...holds];
      holds.clear();
      for (const { release } of dropped) release();
      released.tell();
    },
    /** Ends once nothing lies above the workspace; a card that only changes takes its holds anew. */
    async free(): Promise<void> {
      while (holds.size > 0) {
        await new Promise<void>(resolve => {
          const stop = released.add(() => {
            stop();
            resolve();
          });
        });
      }
    },
  });
}
