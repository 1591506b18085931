import { systemClock } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';
import { useChanges } from '../use-changes.ts';

const SEEN_MS = 8_000;

const notice = shownValue('');
/** What still goes on: it shows again after everything that is told meanwhile. */
let underWay = '';
let cancel = () => {};

/** Tells the person something that needs no answer, where no page from outside can lie above it. */
export function tell(text: string): void {
  notice.become(text || underWay);
  cancel();
  cancel = systemClock.after(SEEN_MS, () => notice.become(underWay));
}

export async function tellWhile<T>(text: string, work: Promise<T>): Promise<T> {
  underWay = text;
  tell('');
  try {
    return await work;
  } finally {
    if (underWay === text) underWay = '';
    if (notice.now() === text) tell('');
  }
}

export function Notice() {
  useChanges(notice.onChange);
  return (
    <p class="notice" role="status" title={notice.now()}>
      {notice.now()}
    </p>
  );
}
