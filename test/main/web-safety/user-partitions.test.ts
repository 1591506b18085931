/*
 * Runs the record of used partitions against a real temporary folder. A call of `nextRun` builds
 * new stores over the folder it is given, so a second call on the same folder stands for a later
 * start and knows what reached the disk. What the record lists is joined with the folders found
 * under `Partitions`.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createSettingsStores } from '../../../src/main/page-gate/settings-stores.ts';
import { createUserPartitions } from '../../../src/main/web-safety/user-partitions.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

async function nextRun(sessionData: string) {
  const warn = vi.fn();
  const stores = createSettingsStores({ folder: sessionData, packaged: true, log: () => {} });
  return { ...createUserPartitions({ stores, sessionData, warn }), stores, warn };
}

test('every partition that views have used is known in later runs, and those on disk besides', async () => {
  const folder = await temporaryFolder();
  const first = await nextRun(folder);
  // The repeated name must come back once, and the last one, 8 + 193 = 201 characters long, not at
  // all.
  for (const name of [
    'persist:browser',
    'persist:a',
    'persist:browser',
    `persist:${'x'.repeat(193)}`,
  ]) {
    first.recordUserPartition(name);
  }
  // Without this wait the next run could read the folder before the names are in it.
  await first.stores.written();
  // Folder names are percent-encoded: `of%3Aold` returns as `persist:of:old`, while `%` decodes to
  // nothing valid and is taken as it stands. `a` is recorded already and must not come twice.
  for (const name of ['a', 'of%3Aold', '%']) {
    mkdirSync(join(folder, 'Partitions', name), { recursive: true });
  }
  writeFileSync(join(folder, 'Partitions', 'file'), '');
  const known = (await nextRun(folder)).listAllUserPartitions();
  expect(known.slice(0, 2)).toEqual(['persist:browser', 'persist:a']);
  expect(new Set(known.slice(2))).toEqual(new Set(['persist:of:old', 'persist:%']));
});

test('a full list lets its oldest name go, and says so', async () => {
  const { recordUserPartition, listAllUserPartitions, stores, warn } = await nextRun(
    await temporaryFolder(),
  );
  const names = Array.from({ length: 4096 }, (_, at) => `persist:${at}`);
  // Filled through the store itself, so that a single recorded name pushes 4096 entries over the
  // edge.
  stores.open({ name: 'user-partitions' }).set('partitions', names);
  recordUserPartition('persist:new');
  expect(listAllUserPartitions()).toEqual([...names.slice(1), 'persist:new']);
  expect(warn).toHaveBeenCalledOnce();
  await stores.written();
});

test('a partition may be used although it cannot be recorded', async () => {
  const folder = await temporaryFolder();
  // A folder in the place of the file keeps the record from being written.
  mkdirSync(join(folder, 'user-partitions.json'));
  const { recordUserPartition, listAllUserPartitions, warn } = await nextRun(folder);
  recordUserPartition('persist:a');
  expect(listAllUserPartitions()).toEqual([]);
  expect(warn).toHaveBeenCalledOnce();
});

test('what earlier versions kept of the pages goes, and what sites have stored stays', async () => {
  const sessionData = await temporaryFolder();
  const places = ['browser/cache/Cache_Data', 'a%3Ab/cache', 'browser/IndexedDB'].map(place =>
    join(sessionData, 'Partitions', place),
  );
  for (const place of places) mkdirSync(place, { recursive: true });
  await (await nextRun(sessionData)).removeOldCaches();
  expect(places.map(place => existsSync(place))).toEqual([false, false, true]);
});
