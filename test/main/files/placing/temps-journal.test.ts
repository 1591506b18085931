/*
 * Checks the journal of temporary files together with the sweep that clears them after an earlier
 * run. The journal is a list of paths kept in memory and in a JSON file, so a second journal
 * opened on the same file shows what the next run would find. The sweep goes through that list,
 * removes what is a temporary file by name and by kind, and drops entries it has dealt with. Real
 * folders are used throughout, with failures brought about by missing folders or a replaced
 * removal call.
 */
import { mkdir, readdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { sweepAbandonedTemps } from '../../../../src/main/files/placing/sweep-temps.ts';
import { tempRemovals } from '../../../../src/main/files/placing/temp-removals.ts';
import { temporaryPathIn } from '../../../../src/main/files/placing/temporary-files.ts';
import { createFileSaveToComputerJournal } from '../../../../src/main/files/placing/temps-journal.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const UUID = '01234567-89ab-4def-8123-456789abcdef';
const { platform } = process;

it('keeps the newest 256 paths across runs, and reads a damaged file as none', async () => {
  const file = join(await temporaryFolder(), 'pending.json');
  // Cut off in the middle of the JSON. The journal has to start empty, and any warning would
  // throw.
  await writeFile(file, '{"version":1,"temps":[');
  const journal = createFileSaveToComputerJournal(file, fail);
  // These are 257 paths, one more than fit, so "/0" drops out. Adding "/256" again makes no second
  // entry, and removing "/7" leaves 255.
  for (let number = 0; number <= 256; number += 1) journal.add(`/${number}`);
  journal.add('/256');
  journal.remove('/7');
  const later = createFileSaveToComputerJournal(file, fail).list();
  expect([later.length, later[0], later.at(-1)]).toEqual([255, '/1', '/256']);
  expect(later).toEqual(journal.list());
});

it('remembers for the run what the disk refuses to keep', async () => {
  const folder = await temporaryFolder();
  // The parent folder does not exist yet, so the first write fails with ENOENT.
  const file = join(folder, 'not there', 'pending.json');
  const lines: string[] = [];
  const journal = createFileSaveToComputerJournal(file, line => lines.push(line));
  journal.add('/a');
  expect(journal.list()).toEqual(['/a']);
  expect(lines).toEqual(['the save journal could not be written (ENOENT)']);
  await mkdir(join(folder, 'not there'));
  // Each write stores the whole list, so the path that failed to reach the disk earlier goes along
  // with this one.
  journal.add('/b');
  expect(createFileSaveToComputerJournal(file, fail).list()).toEqual(['/a', '/b']);
});

it('sweeps only temporary files of its own, and forgets what it can never sweep', async () => {
  const folder = await temporaryFolder();
  // Only the last digit differs, which gives distinct paths that all have the form of a temporary
  // name.
  const at = (last: string) => temporaryPathIn(folder, UUID.slice(0, -1) + last, platform);
  const [left, linked, gone, directory] = [at('1'), at('2'), at('3'), at('4')];
  const document = join(folder, 'letter.docx');
  await writeFile(left, 'half');
  await writeFile(document, 'mine');
  await symlink(document, linked);
  await mkdir(directory);
  const journal = createFileSaveToComputerJournal(join(folder, 'pending.json'), fail);
  // Only one of these is to be removed. The others are an ordinary document, a path that leads to
  // it by a detour, a link to it, a file that is gone, a folder and a relative path. All leave the
  // journal, or they would be tried again at every start.
  for (const path of [document, `${left}/../letter.docx`, linked, gone, directory, left, 'x.tmp'])
    journal.add(path);
  const lines: string[] = [];
  const removed = await sweepAbandonedTemps({
    platform,
    journal,
    warn: line => lines.push(line),
  });
  expect([removed, journal.list()]).toEqual([1, []]);
  expect(lines).toEqual(['removed 1 temporary file(s) left by an earlier run']);
  expect(await readFile(document, 'utf8')).toBe('mine');
  expect(await readdir(folder)).not.toContain(left.slice(folder.length + 1));
});

it('keeps in the journal what could not be removed, also while the sweep is under way', async () => {
  const folder = await temporaryFolder();
  const file = join(folder, 'pending.json');
  const path = temporaryPathIn(folder, UUID, platform);
  await writeFile(path, 'half');
  const journal = createFileSaveToComputerJournal(file, fail);
  journal.add(path);
  // Reads the file afresh each time, so it shows what is on the disk and not what the journal has
  // in memory.
  const stored = () => createFileSaveToComputerJournal(file, fail).list();
  let duringRemoval: readonly string[] = [];
  const sweep = (remove: typeof rm) =>
    sweepAbandonedTemps({ platform, journal, warn: () => {}, rm: remove });
  await sweep(async () => {
    // The entry must still be stored while the removal runs. If it were taken out first, a crash
    // at this point would leave a file nobody knows of.
    duringRemoval = stored();
    throw Object.assign(new Error(), { code: 'EROFS' });
  });
  expect([duringRemoval, stored()]).toEqual([[path], [path]]);
  expect(await sweep(rm)).toBe(1);
  expect(stored()).toEqual([]);
});

it('remembers the file on a memory stick that is away, and removes it once that is back', async () => {
  const [folder, stick] = [await temporaryFolder(), await temporaryFolder()];
  const journal = createFileSaveToComputerJournal(join(folder, 'pending.json'), fail);
  const path = temporaryPathIn(join(stick, 'mine'), UUID, platform);
  const [there, away] = [join(stick, 'mine'), join(folder, 'away')];
  await mkdir(there);
  await writeFile(path, 'half');
  journal.add(path);
  // With its folder moved away, the file looks just like one that is gone. The missing folder is
  // the difference: the entry has to outlast both kinds of removal and a sweep.
  await rename(there, away);
  const removals = tempRemovals({ journal, warn: () => {} });
  await removals.remove(path);
  removals.removeAllNow([]);
  const sweep = () => sweepAbandonedTemps({ platform, journal, warn: () => {} });
  expect([await sweep(), journal.list()]).toEqual([0, [path]]);
  await rename(away, there);
  expect([await sweep(), journal.list(), await readdir(there)]).toEqual([1, [], []]);
});

/**
 * Stands in for the warning callback wherever no warning is expected.
 */
function fail(line: string): never {
  throw new Error(line);
}
