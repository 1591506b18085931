import { lstatSync, readdirSync, realpathSync, rmdirSync, type Stats, unlinkSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative } from 'node:path';
import { codeOf } from '../../../shared/coded-error.ts';
import { refuse } from './folder-guard.ts';

/** Deletes what lies strictly inside `within`. A link is removed as a link, never followed. */
export function removeTreeNoFollow(root: string, within: string): void {
  const found = statOrNull(root);
  if (found === null) return;
  const place = relative(realpathSync(within), join(realpathSync(dirname(root)), basename(root)));
  if (place === '' || isAbsolute(place) || place.startsWith('..')) refuse();
  if (!found.isDirectory()) {
    removeEntry(root, found);
    return;
  }
  const stack = [{ folder: root, listed: false }];
  for (let top = stack.at(-1); top !== undefined; top = stack.at(-1)) {
    if (top.listed) {
      rmdirSync(top.folder);
      stack.pop();
      continue;
    }
    top.listed = true;
    for (const name of readdirSync(top.folder)) {
      const path = join(top.folder, name);
      const entry = lstatSync(path);
      if (entry.isDirectory()) stack.push({ folder: path, listed: false });
      else removeEntry(path, entry);
    }
  }
}

/** Reads an entry without following it; only a missing one gives null. */
export function statOrNull(path: string): Stats | null {
  try {
    return lstatSync(path);
  } catch (error) {
    if (codeOf(error, null) === 'ENOENT') return null;
    throw error;
  }
}

function removeEntry(path: string, entry: Stats) {
  try {
    unlinkSync(path);
  } catch (error) {
    // Windows takes a link to a folder for a folder.
    const code = codeOf(error, '');
    if (!entry.isSymbolicLink() || (code !== 'EPERM' && code !== 'EISDIR')) throw error;
    rmdirSync(path);
  }
}
