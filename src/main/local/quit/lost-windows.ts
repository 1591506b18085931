import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { SettingsStores } from '../../page-gate/settings-stores.ts';

export type LostWindows = ReturnType<typeof createLostWindows>;

const KEY = 'lostWindowsInARow';
/**
 * After so many of these runs, external pages load only when the user asks for them. Otherwise a
 * page that crashes the window host would do so at each start, and the user could never use the
 * workspace again.
 */
const MAX_IN_A_ROW = 2;
/**
 * If a restored page crashes the window host, it does so within this time. Windows that are lost
 * later were more likely closed because the user logged out of the computer.
 */
const MAX_OPEN_MS = 60_000;

/** Counts the runs in a row that lost their windows soon after the workspace was opened. */
export function createLostWindows(
  stores: Pick<SettingsStores, 'open'>,
  { elapsed }: Pick<Clock, 'elapsed'> = systemClock,
) {
  const store = () => stores.open();
  let inARow = Number(store().get(KEY, 0));
  let openedAt: number | null = null;

  return Object.freeze({
    /** Called when the windows are lost. */
    count() {
      if (openedAt !== null && elapsed() - openedAt < MAX_OPEN_MS) store().set(KEY, inARow + 1);
    },
    /**
     * Called each time the workspace's page restores what was open. Returns true if too many runs
     * in a row have lost their windows, so that external pages may load only when the user asks for
     * them. Only the first call in a run can return true.
     */
    wereTooMany(): boolean {
      const isFirst = openedAt === null;
      const wereMany = isFirst && inARow >= MAX_IN_A_ROW;
      if (isFirst && inARow > 0) store().delete(KEY);
      if (openedAt !== null && elapsed() - openedAt >= MAX_OPEN_MS) inARow = 0;
      openedAt = elapsed();
      return wereMany;
    },
  });
}
