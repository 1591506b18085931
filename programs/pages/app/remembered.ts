import { parseJson } from '../../../src/shared/strict-read.ts';
import { type Clock, wait } from '../../../src/shared/timers.ts';
import type { Workspace } from './workspace.ts';

const RETRY_MS = 2000;
/** Whoever is called away after a slip may come back after a weekend; then it is gone for good. */
const MOST_AFTER_LOCK_MS = 3 * 24 * 60 * 60_000;
/** A window remembers little, and what the workspace has not kept yet needs it more. */
const MOST_LETTERS = 1_000_000;

/** What a page has left in a file of the workspace for the next one; null for nothing. */
export async function readRemembered(
  files: Pick<Workspace['files'], 'read'>,
  id: string,
  clock: Clock,
): Promise<unknown> {
  try {
    const last = await files.read(id);
    return last && parseJson(await last.text());
  } catch {
    // The workspace is away for a moment.
    await wait(clock, RETRY_MS);
    return readRemembered(files, id, clock);
  }
}

export const isRecent = (moment: string, clock: Clock) =>
  Date.parse(moment) > clock.now() - MOST_AFTER_LOCK_MS;

/** As many of the last ones as there is room for. */
export function lastFitting<Item>(items: readonly Item[]): readonly Item[] {
  let room = MOST_LETTERS;
  const last = [...items].reverse().filter(item => {
    room -= JSON.stringify(item).length;
    return room >= 0;
  });
  return last.reverse();
}
