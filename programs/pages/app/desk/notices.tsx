import { listenerList } from '../../../../src/shared/listeners.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { useChanges } from '../use-changes.ts';

const SEEN_MS = 8_000;

const changed = listenerList();
let notice = '';
let cancel = () => {};

/** Tells the person something that needs no answer, where no page from outside can lie above it. */
export function tell(text: string): void {
  become(text);
  cancel();
  cancel = systemClock.after(SEEN_MS, () => become(''));
}

function become(text: string) {
  notice = text;
  changed.tell();
}

export function Notice() {
  useChanges(changed.add);
  return (
    <p class="notice" role="status" title={notice}>
      {notice}
    </p>
  );
}
