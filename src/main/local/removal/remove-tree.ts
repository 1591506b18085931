import { lstat, realpath } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative } from 'node:path';
import { unlessMissing } from '../../../shared/atomic-file.ts';
import { deleteTree } from '../../../shared/delete-tree.ts';
import { refuse } from './folder-guard.ts';

/** Deletes what lies strictly inside `within`. A link is removed as a link, never followed. */
export async function removeTreeNoFollow(root: string, within: string): Promise<void> {
  if (!(await unlessMissing(lstat(root), null))) return;
  const folder = await realpath(dirname(root));
  const place = relative(await realpath(within), join(folder, basename(root)));
  if (place === '' || isAbsolute(place) || place.startsWith('..')) refuse();
  await deleteTree(root);
}
