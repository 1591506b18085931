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

/** What an editor keeps beside a document as long as it is open. */
export function isHolderLockName(name: string): boolean {
  return name.startsWith('~$') || (name.startsWith('.~lock.') && name.endsWith('#'));
}

/** What lies beside a document only while it is being saved. */
export function isSaveInProgressName(name: string): boolean {
  return /\.tmp$|^[0-9a-f]{8}$/i.test(name) || /^\.kelvora-writing-[a-z2-7]{16}$/.test(name);
}
