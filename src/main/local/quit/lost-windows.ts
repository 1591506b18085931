import type { SettingsStores } from '../../page-gate/settings-stores.ts';

export type LostWindows = ReturnType<typeof createLostWindows>;

const KEY = 'lostWindowsInARow';
/** Whatever takes the windows away as it loads would do so again at each start, and keep the person out. */
const MOST_IN_A_ROW = 2;

/** How many runs ended because the windows were lost, one after the other. */
export function createLostWindows(stores: Pick<SettingsStores, 'open'>) {
  const store = () => stores.open();
  const before = Number(store().get(KEY, 0));
  let isNoted = false;

  return Object.freeze({
    count: () => store().set(KEY, before + 1),
    /** Asked when the workspace's page brings back what stood there: true for the first one at most. */
    wereTooMany(): boolean {
      if (isNoted) return false;
      isNoted = true;
      if (before > 0) store().delete(KEY);
      return before >= MOST_IN_A_ROW;
    },
  });
}
