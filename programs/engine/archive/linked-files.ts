import { dirname, join } from 'node:path';
import { archiveInvalid } from '../engine-error.ts';
import type { WorkContext } from '../work/work-context.ts';
import { measureTree, type TreeSize } from '../workspace/folder-tree.ts';
import type { FullSummary } from './archive-reader.ts';

/** Where the files lie that a backup has beside itself and not in it. */
export function linkedFilesOf(archivePath: string): string {
  return join(dirname(archivePath), 'files');
}

/** Refuses a backup whose files are not all there any more; null when it has them in itself. */
export async function measureLinkedFiles(
  archivePath: string,
  { linkedFiles }: FullSummary,
  { goOn }: Pick<WorkContext, 'goOn'>,
): Promise<TreeSize | null> {
  if (linkedFiles === undefined) return null;
  const size = await measureTree(linkedFilesOf(archivePath), { goOn });
  if (size.files !== linkedFiles) throw archiveInvalid();
  return size;
}
