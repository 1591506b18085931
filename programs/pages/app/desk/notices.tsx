import { systemClock } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';
import { useChanges } from '../use-changes.ts';
import { Act } from './acts.tsx';

const SEEN_MS = 8_000;

interface Told {
  readonly text: string;
  /** Leads to what it is about. */
  readonly show?: (() => void) | undefined;
}

const notice = shownValue<Told>({ text: '' });
/** What still goes on. */
let underWay = '';
/** What the person has not followed yet. */
let waiting: Told | null = null;
let cancel = () => {};

/** Shows again after everything that is told meanwhile. */
const lasting = () => (underWay === '' && waiting) || { text: underWay };

/**
 * Tells the person something that needs no answer, where no page from outside can lie above it. What
 * leads somewhere waits for them.
 */
export function tell(text: string, show?: () => void): void {
  if (show) waiting = { text, show };
  notice.become(text === '' ? lasting() : { text, show });
  cancel();
  cancel = show ? () => {} : systemClock.after(SEEN_MS, () => notice.become(lasting()));
}

export async function tellWhile<T>(text: string, work: Promise<T>): Promise<T> {
  underWay = text;
  tell('');
  try {
    return await work;
  } finally {
    if (underWay === text) underWay = '';
    takeBack(text);
  }
}

/** It is not so any more. True: the person had it before them still. */
export function takeBack(text: string): boolean {
  const waits = waiting?.text === text;
  if (waits) waiting = null;
  const isSeen = notice.now().text === text;
  if (isSeen) tell('');
  return waits || isSeen;
}

export function Notice() {
  useChanges(notice.onChange);
  const { text, show } = notice.now();
  const follow = () => {
    takeBack(text);
    show?.();
  };
  return (
    <p class="notice" role="status" title={text}>
      {show ? <Act look="link" name={text} act={follow} /> : text}
    </p>
  );
}
