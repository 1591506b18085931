import { rmSync } from 'node:fs';
import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { measureTree } from '../../../programs/engine/workspace/folder-tree.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

it('measures a workspace from which files go meanwhile', async () => {
  const folder = await temporaryFolder();
  const files = Array.from({ length: 200 }, (_, at) => join(folder, String(at)));
  await Promise.all(files.map(file => writeFile(file, 'abc')));
  const measured = measureTree(folder);
  await readdir(folder);
  for (const file of files) rmSync(file);
  const { files: left, bytes } = await measured;
  expect(left).toBeLessThan(200);
  expect(bytes).toBe(left * 3);
});
