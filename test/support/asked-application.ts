import type { ApplicationState } from '../../src/main/local/application/application-state.ts';
import type { WindowsControllerOptions } from '../../src/main/local/windows/windows-controller.ts';
import { listenerList } from '../../src/shared/listeners.ts';

/** An application for the windows: it has the state it is given and notes what it is asked. */
export function askedApplication(first: ApplicationState) {
  const states = listenerList<[ApplicationState]>();
  const locks = listenerList<['lock' | 'stop']>();
  const asked: unknown[][] = [];
  let state = first;
  const known = {
    current: () => state,
    onState: states.add,
    pageGate: () => ({ unlockedEpoch: () => 1, onLockStarted: locks.add }),
    windowChanged: () => {},
  };
  const application = new Proxy(known, {
    get: (target, name) =>
      Reflect.get(target, name) ?? ((...values: unknown[]) => void asked.push([name, ...values])),
  }) as unknown as WindowsControllerOptions['application'];
  return {
    application,
    /** Each operation's name and what it was given. */
    asked,
    become(next: ApplicationState) {
      state = next;
      states.tell(next);
    },
    lock: (cause: 'lock' | 'stop' = 'lock') => locks.tell(cause),
  };
}
