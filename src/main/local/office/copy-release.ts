import { open } from 'node:fs/promises';
import { isHeldElsewhere } from '../../../shared/atomic-file.ts';
import { isMissing } from './copy-paths.ts';

/** Whether an editor still has the copy open; only Windows lets it be seen. */
export type ReleaseTestResult = 'released' | 'held' | 'gone' | 'failed';

/** Writes nothing. */
export async function releaseTest(
  file: string,
  openForWrite: (file: string) => Promise<{ close(): Promise<void> }> = path => open(path, 'r+'),
): Promise<ReleaseTestResult> {
  try {
    const handle = await openForWrite(file);
    await handle.close().catch(() => {});
    return 'released';
  } catch (error) {
    if (isMissing(error)) return 'gone';
    return isHeldElsewhere(error) ? 'held' : 'failed';
  }
}
