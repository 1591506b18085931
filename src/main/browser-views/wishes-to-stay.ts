import { type Clock, within } from '../../shared/timers.ts';
import { isWebsite } from './view-record.ts';
import type { ViewRegistry } from './view-registry.ts';

/** A page answers within a few milliseconds. One that hangs holds up no lock. */
const HEAR_WISH_MS = 500;

export type WishesToStay = ReturnType<typeof wishesToStay>;

/**
 * Pages that asked to stay when a lock ended them, as for what was typed there. It comes back with the
 * page, which may not be before another lock: the tab may stand behind others.
 */
export function wishesToStay({ records, find }: ViewRegistry, clock: Clock) {
  const waiting = new Set<string>();
  return Object.freeze({
    async hear() {
      const pages = records().filter(isWebsite);
      const heard = pages.map(async ({ id, view: { page } }) => {
        page.noteFields();
        const leaves = await within(page.askToLeave({ unattended: true }), HEAR_WISH_MS, { clock });
        if (leaves.end === 'done' && !leaves.value) waiting.add(id);
      });
      await Promise.all(heard);
    },
    /** The page is there again, or the person has closed its tab. */
    forget: (id: string) => void waiting.delete(id),
    forgetAll: () => waiting.clear(),
    isWaiting: (id: string) => waiting.has(id),
    areWaiting: (isOnDisk: (id: string) => unknown) =>
      [...waiting].some(id => find(id) === null && !isOnDisk(id)),
  });
}
