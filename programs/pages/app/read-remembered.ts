import { parseJson } from '../../../src/shared/strict-read.ts';
import { type Clock, wait } from '../../../src/shared/timers.ts';
import type { Workspace } from './workspace.ts';

const RETRY_MS = 2000;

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
