import { listenerList } from '../../../src/shared/listeners.ts';

/** What the page draws anew each time that it becomes another. */
export function shownValue<Value>(first: Value) {
  const changed = listenerList();
  let value = first;
  return Object.freeze({
    now: () => value,
    become(next: Value) {
      value = next;
      changed.tell();
    },
    onChange: changed.add,
  });
}
