/*
 * Runs the linking, measuring and flushing of a folder tree against real temporary folders. The
 * tests build the same small tree, hand it to the function under test together with a callback,
 * and compare counts, inode numbers or errors. The flush tests also replace PATH, so that the exit
 * code of `sync` is theirs to choose. Two tests depend on the platform or on the file system of
 * the temporary folder and are skipped elsewhere.
 */
import { lstatSync, rmSync, statfsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  flushLater,
  linkTree,
  measureTree,
} from '../../../programs/engine/workspace/folder-tree.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const goOn = async () => {};

async function tree() {
  const folder = join(await temporaryFolder(), 'tree');
  await mkdir(join(folder, 'ab'), { recursive: true });
  const files = [join(folder, '0'), join(folder, 'ab', '1'), join(folder, 'ab', '2')];
  for (const file of files) await writeFile(file, 'abc');
  return { folder, files };
}

it('measures a workspace from which files go meanwhile', async () => {
  const { folder, files } = await tree();
  // The callback deletes `ab/1` while measuring is under way, so 2 of the 3 files remain, and 2
  // times 3 bytes make 6. `force` lets a repeated call pass when the file is already gone.
  const leaves = async () => rmSync(files[1] ?? '', { force: true });
  const size = await measureTree(folder, { goOn: leaves });
  expect(size).toEqual({ folders: 1, files: 2, bytes: 6 });
});

it('names the same files in another folder', async () => {
  const { folder, files } = await tree();
  const second = `${folder}-2`;
  expect(await linkTree(folder, second, { goOn })).toBe(3);
  const { ino } = lstatSync(join(second, 'ab', '1'));
  // An equal inode number means a hard link to the same file. A copy would have its own.
  expect(ino).toBe(lstatSync(files[1] ?? '').ino);
});

const OTHER_DISK = '/dev/shm';
it.runIf(process.platform === 'linux')('copies them to a disk that cannot link them', async () => {
  const { folder } = await tree();
  const second = await mkdtemp(join(OTHER_DISK, 'kelvora-'));
  onTestFinished(() => rm(second, { recursive: true }));
  expect(await linkTree(folder, second, { goOn })).toBe(3);
  expect((await readdir(second, { recursive: true })).sort()).toEqual(['0', 'ab', 'ab/1', 'ab/2']);
});

/** Takes the place of the system's own way to flush a whole disk. */
async function diskFlushEnds(exitCode: number) {
  const folder = await temporaryFolder();
  await writeFile(join(folder, 'sync'), `#!/bin/sh\nexit ${exitCode}\n`, { mode: 0o700 });
  // PATH holds nothing but this folder, so a lookup of `sync` by name finds the script.
  vi.stubEnv('PATH', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
}

it('flushes file by file where a whole disk cannot be flushed', async () => {
  const { folder } = await tree();
  await diskFlushEnds(1);
  await (await flushLater([folder], goOn))();
  // Preparing a flush of a missing folder succeeds. The error comes when the returned function
  // runs.
  const missing = await flushLater([`${folder}-2`], goOn);
  await expect(missing()).rejects.toThrow('ENOENT');
});

const EXT4 = 0xef53;
it.runIf(statfsSync(tmpdir()).type === EXT4)('hears of what a disk could not write', async () => {
  const { folder } = await tree();
  await diskFlushEnds(0);
  const flush = await flushLater([folder], goOn);
  await flush();
  // Changes the outcome between two calls of the same flush function, so the first passes and the
  // second must report the failure.
  await diskFlushEnds(1);
  await expect(flush()).rejects.toThrow('sync');
});
