import type { Page } from '../../platform/pages.ts';
import { type Clock, within } from '../../shared/timers.ts';

/** The time that the pages have to save what they record and to say how it went. */
export const IDLE_LOCK_PASS_BUDGET_MS = 45_000;

/** Asks every page to keep its work; null: the time or the signal ended it before the outcome came. */
export async function askToSave({
  pages,
  askToPreserve,
  outcome,
  restMs,
  clock,
  signal,
}: {
  readonly pages: readonly Page[];
  /** A page that cannot be asked counts as having answered. */
  readonly askToPreserve: (page: Page, deadlineAt: number) => Promise<unknown>;
  readonly outcome: Promise<number>;
  /** How long the other pages are waited for once the outcome came. */
  readonly restMs: number;
  readonly clock: Clock;
  readonly signal: AbortSignal;
}): Promise<number | null> {
  const deadlineAt = clock.elapsed() + IDLE_LOCK_PASS_BUDGET_MS;
  const answered = Promise.allSettled(pages.map(async page => askToPreserve(page, deadlineAt)));
  const saved = outcome.then(async failed => {
    await within(answered, restMs, { clock });
    return failed;
  });
  const raced = await within(saved, IDLE_LOCK_PASS_BUDGET_MS, { clock, signal });
  return raced.end === 'done' ? raced.value : null;
}
