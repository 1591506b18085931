import { systemClock } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';
import { useChanges } from '../use-changes.ts';

const SEEN_MS = 8_000;

const notice = shownValue('');
let cancel = () => {};

/** Tells the person something that needs no answer, where no page from outside can lie above it. */
export function tell(text: string): void {
  notice.become(text);
  cancel();
  cancel = systemClock.after(SEEN_MS, () => notice.become(''));
}

export function Notice() {
  useChanges(notice.onChange);
  return (
    <p class="notice" role="status" title={notice.now()}>
      {notice.now()}
    </p>
  );
}
