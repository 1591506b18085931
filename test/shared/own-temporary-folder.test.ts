/*
 * Tests temporary folders that belong to one user inside a folder shared by all.
 * `ownTemporaryFolder` derives a path from name and user id, `prepare` makes that folder private
 * or throws, and `left` lists what this user has there. Ownership decides, not the name.
 */
import { mkdir, readdir, stat, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { ownTemporaryFolder } from '../../src/shared/own-temporary-folder.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

/**
 * `getuid` doesn't exist on Windows, hence the fallback.
 */
const me = process.getuid?.() ?? 0;
const somebody = me + 1;

it('keeps the people of one computer apart', async () => {
  const shared = await temporaryFolder();
  // As an older version of mine has left it.
  await mkdir(join(shared, 'stage'));
  const mine = ownTemporaryFolder(shared, 'stage');
  // The folder is there already and readable by others, so `prepare` has to tighten it to 0o700
  // rather than only create it.
  await mkdir(mine.path, { mode: 0o755 });
  mine.prepare();
  expect((await stat(mine.path)).mode & 0o777).toBe(0o700);
  expect(mine.left()).toEqual([mine.path, join(shared, 'stage')]);

  const theirs = ownTemporaryFolder(shared, 'stage', somebody);
  expect([theirs.path === mine.path, theirs.left()]).toEqual([false, []]);
});

it('takes no folder that somebody else made under its name, or linked to', async () => {
  const shared = await temporaryFolder();
  const theirs = ownTemporaryFolder(shared, 'stage', somebody);
  // The path is that of `somebody`, but this process creates the folder, so name and owner
  // disagree.
  await mkdir(theirs.path);
  // `prepare` is passed without its object, so it must not rely on `this`.
  expect(theirs.prepare).toThrow('somebody else');

  const mine = ownTemporaryFolder(shared, 'stage');
  // Following the link would prepare a folder of another user, so the link itself has to be
  // refused, and nothing may appear in its target.
  await symlink(theirs.path, mine.path);
  expect(mine.prepare).toThrow('somebody else');
  expect([mine.left(), await readdir(theirs.path)]).toEqual([[], []]);
});
