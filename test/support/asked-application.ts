import type { ApplicationState } from '../../src/main/local/application/application-state.ts';
import type { LocalApplication } from '../../src/main/local/application/local-application.ts';
import { createPageGate } from '../../src/main/page-gate/page-gate.ts';
import { listenerList } from '../../src/shared/listeners.ts';

/** An application for the windows: it has the state it is given, and notes and grants what it is asked. */
export function askedApplication(first: ApplicationState) {
  const states = listenerList<[ApplicationState]>();
  const locks = listenerList<['lock' | 'stop']>();
  const asked: unknown[][] = [];
  let state = first;
  let epochs = 1;
  let epoch: number | null = isUnlocked(first) ? epochs : null;
  const gate = createPageGate();
  gate.installLocalPageGate({ unlockedEpoch: () => epoch });
  const known = {
    current: () => state,
    onState: states.add,
    pageGate: () => ({ unlockedEpoch: () => epoch, onLockStarted: locks.add }),
    windowChanged: () => {},
  };
  const application = new Proxy(known, {
    get: (target, name) =>
      Reflect.get(target, name) ?? ((...values: unknown[]) => asked.push([name, ...values]) > 0),
  }) as unknown as LocalApplication;
  return {
    application,
    gate,
    /** Each operation's name and what it was given. */
    asked,
    become(next: ApplicationState) {
      if (!isUnlocked(state) && isUnlocked(next)) epoch = epochs += 1;
      state = next;
      states.tell(next);
    },
    /** The first instant of a lock; the state that says so comes later. */
    lock(cause: 'lock' | 'stop' = 'lock') {
      epoch = null;
      locks.tell(cause);
    },
  };
}

const isUnlocked = ({ access }: ApplicationState) => access?.state === 'unlocked';
