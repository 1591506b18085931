/*
 * Checks that a document laid open for other programs comes back as it was saved, and that its
 * copy goes once nobody needs it. `laidOpen` joins real temporary folders with writes that can
 * fail, a clock and uptime set by hand, and a main side that can say who holds a copy. The tests
 * write into the copy's folder as an editor would, call `later` to let time pass and compare, and
 * then read the folder, the copies or the workspace. What outlasts `restart` was not just held by
 * the previous `copies` object.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { followedFiles } from '../../../programs/backend/files/kept-files.ts';
import type { ShellFiles } from '../../../programs/backend/main-side/shell-files.ts';
import { openCopies } from '../../../programs/backend/outside/open-copies.ts';
import { workingFolders } from '../../../programs/backend/outside/working-folders.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

/** A workspace with one document that lies open, and a person with time. */
async function laidOpen({ name = 'Plan.docx' } = {}) {
  const folder = await temporaryFolder();
  const root = join(folder, 'copies');
  await mkdir(root);
  const store = fileStore(join(folder, 'files'), new Uint8Array(32).fill(3));
  // `writesLeft` covers the document, the list and the records together, since they all go through
  // `files`.
  const disk = {
    writesLeft: Number.POSITIVE_INFINITY,
    beforeWrite: async (_id: string) => {},
  };
  const files: typeof store = {
    ...store,
    async write(...given) {
      // Runs before the bytes are stored, so a test can slip another change in at just this
      // moment.
      await disk.beforeWrite(given[0]);
      disk.writesLeft -= 1;
      // With 2 left, two writes pass and the third brings the count to -1 and fails.
      if (disk.writesLeft < 0) throw new Error('The disk is full.');
      return store.write(...given);
    },
  };
  const keptFiles = followedFiles(files);
  const folders = workingFolders(root);
  // `held` is the main side's answer about who has the copy open, and null gives no answer either
  // way.
  const computer = { passedMs: 0, setBackMs: 0, uptime: 5_000, held: null as boolean | null };
  // Setting the clock back changes `now` but not `elapsed`. `after` never fires, so a comparison
  // happens only where a test asks for it.
  const clock = {
    now: () => Date.now() + computer.passedMs - computer.setBackMs,
    elapsed: () => computer.passedMs,
    after: () => () => {},
  };
  const ask = vi.fn(async (_op: string, _members: { readonly copyId: string }) => ({
    ok: true,
    held: computer.held,
  }));
  // Builds on the same files, records and folders, so a second call loses only what the first
  // object held in memory.
  const start = () =>
    openCopies({
      shell: { ask } as unknown as ShellFiles,
      files,
      records: files,
      keptFiles,
      folders,
      clock,
      uptime: () => computer.uptime,
    });
  let copies = start();

  const write = (id: string, text: string) => files.write(id, Readable.from([Buffer.from(text)]));
  const id = randomUUID();
  await write(id, 'first');
  // 5 is the length of 'first'.
  await keptFiles.keep({ id, name, size: 5, keptAt: new Date().toISOString() });
  const { copy } = await copies.layOpen(id);
  const inFolder = (other: string) => join(root, copy.folder, other);

  return {
    id,
    root,
    copy,
    file: inFolder(copy.name),
    inFolder,
    computer,
    disk,
    store,
    folders,
    ask,
    keptFiles,
    write,
    // A getter, because `restart` puts another object in place. A test that took `copies` out
    // before goes on with the old one.
    get copies() {
      return copies;
    },
    /** Lets time pass and compares, as often as it takes. */
    async later(ms = 20_000) {
      // Time moves before each of the three comparisons, so the usual 20_000 ms make one minute in
      // all and 60_000 make three.
      for (let turn = 0; turn < 3; turn += 1) {
        computer.passedMs += ms;
        await copies.compare();
      }
    },
    restart() {
      copies = start();
    },
    lying: () => readdir(root, { recursive: true }),
    async workspace() {
      const held = await Promise.all(
        (await keptFiles.all()).map(async ({ id, name }) => {
          const file = await files.open(id);
          // A listed file that the store does not have shows up as null instead of being left out.
          const content = file && String(await buffer(file.read()));
          await file?.close();
          return [name, content];
        }),
      );
      return Object.fromEntries(held);
    },
  };
}

test('a document lies open under its own name, unless other programs could not take it', async () => {
  // The name in the workspace, and the name its copy gets. The long one is cut to 125 letters of
  // two bytes each, which with the 5 bytes of '.docx' makes 255, the usual limit of a file name.
  // 'con' is reserved on Windows.
  const names = {
    'תכנית עבודה.docx': 'תכנית עבודה.docx',
    'a/b: c?.XLSX': 'a-b- c-.XLSX',
    'עו"ד.docx': 'עו״ד.docx',
    [`${'ת'.repeat(200)}.docx`]: `${'ת'.repeat(125)}.docx`,
    'con.docx': '_con.docx',
  };
  for (const [name, expected] of Object.entries(names)) {
    const { copy, file } = await laidOpen({ name });
    expect(copy.name).toBe(expected);
    expect(await readFile(file, 'utf8')).toBe('first');
  }
});

test('wherever it is broken off, even twice, the next save comes back as the same document', async () => {
  const { file, disk, later, workspace, restart } = await laidOpen();
  vi.spyOn(console, 'error').mockReturnValue();
  let version = 0;
  // The inner lists are flattened too, so this gives 0, 0, 0, 1, 0, 2, 0, 3, 1, 0 and so on: 40
  // rounds, in which each pair of breaks comes up one after the other.
  for (const writesLeft of [0, 1, 2, 3, 4].flatMap(one =>
    [0, 1, 2, 3].flatMap(two => [one, two]),
  )) {
    version += 1;
    await writeFile(file, `version ${version}`);
    disk.writesLeft = writesLeft;
    await later(10_000);
    // What the broken round had not stored is forgotten here, so the next one has to go on from
    // the disk alone.
    restart();
  }
  disk.writesLeft = Number.POSITIVE_INFINITY;
  await later();
  // No 'Plan (2).docx' may appear: a write of its own that was broken off must not pass for a
  // change made in the workspace.
  expect(await workspace()).toEqual({ 'Plan.docx': `version ${version}` });
});

test('both versions stay where the document was changed in the workspace too', async () => {
  const { id, file, write, later, workspace, copies } = await laidOpen();
  await writeFile(file, 'outside');
  // Now both sides differ from what was laid open, so neither may replace the other. The workspace
  // keeps the name and the save gets a number.
  await write(id, 'inside');
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'inside', 'Plan (2).docx': 'outside' });
  expect(await copies.all()).toMatchObject([{ isParted: true }]);
  // The parted copy belongs to the second document from now on, so this save goes there and makes
  // no third.
  await writeFile(file, 'outside again');
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'inside', 'Plan (2).docx': 'outside again' });
  // As the old copy now stands for the other document, this one gets a new copy, which the second
  // call finds again.
  expect((await copies.layOpen(id)).isNew).toBe(true);
  expect((await copies.layOpen(id)).isNew).toBe(false);
});

test('a change in the workspace is not lost to a save that comes back at the same moment', async () => {
  const { id, file, store, disk, later, workspace } = await laidOpen();
  vi.spyOn(console, 'error').mockReturnValue();
  await writeFile(file, 'outside');
  // Puts other words in place when the document itself is about to be written. It goes to `store`
  // directly, since `files.write` would call this hook again without end.
  disk.beforeWrite = async written => {
    if (written === id) await store.write(id, Readable.from([Buffer.from('inside')]));
  };
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'inside', 'Plan (2).docx': 'outside' });
});

test('a copy goes once its editor shows that it let go, and what it saves after that still comes', async () => {
  const { copy, file, inFolder, later, lying, workspace, computer, restart } = await laidOpen();
  await later(60_000);
  // The folder and the document. Three minutes without a sign of an editor are no reason to take
  // the copy away, as it may still be starting.
  expect(await lying()).toHaveLength(2);
  // An editor's lock file beside the document shows that it has it open, and its disappearance
  // that it let go.
  await writeFile(inFolder('.~lock.Plan.docx#'), '');
  await later(60_000);
  expect(await lying()).toHaveLength(3);
  await rm(inFolder('.~lock.Plan.docx#'));
  // That the mark was once seen must be remembered across a restart, or its absence would mean
  // nothing.
  restart();
  await later(30_000);
  // The document is gone but its folder stays, so that a late save still has a place to land.
  expect(await lying()).toEqual([copy.folder]);
  await writeFile(file, 'late');
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'late' });

  // No program outlives the computer's own start, though its mark may.
  await writeFile(inFolder('~$Plan.docx'), '');
  computer.passedMs += 60_000;
  // Less than the 5_000 from before, which tells that the computer was started anew.
  computer.uptime = 10;
  await later();
  expect(await lying()).toEqual([copy.folder, join(copy.folder, '~$Plan.docx')]);
  await later(60_000);
  expect(await lying(), 'as long as the editor may restore it').toHaveLength(2);
  // 5 after 10 is one more start, and after that the folder goes together with the mark in it.
  computer.uptime = 5;
  await later();
  expect(await lying(), 'no update comes as long as a folder lies there').toEqual([]);
});

test('a new start of the computer shows, however long it has been running since', async () => {
  const { computer, copy, later, lying } = await laidOpen();
  // The uptime has to be noted as it grows: 10_000 is more than the 5_000 at first, and only
  // against 50_000 does it show a new start.
  computer.uptime = 50_000;
  await later();
  computer.uptime = 10_000;
  await later();
  expect(await lying()).toEqual([copy.folder]);
  await later(60_000);
  expect(await lying()).toEqual([]);
});

test('a copy that is opened again waits for its program, however free it was', async () => {
  const { id, computer, copies, copy, later, lying } = await laidOpen();
  await copies.letGo(copy);
  await later(25_000);
  // Opening it again finds the same copy and takes the letting go back, so the next minute must
  // not remove it.
  expect((await copies.layOpen(id)).isNew).toBe(false);
  await later();
  expect(await lying()).toHaveLength(2);
  // The new start alone would free the copy, but opening it right afterwards counts for more.
  computer.uptime = 10;
  expect((await copies.layOpen(id)).isNew).toBe(false);
  await later();
  expect(await lying()).toHaveLength(2);
});

test('where the computer says who has it open, its word holds', async () => {
  const { computer, copy, later, lying } = await laidOpen();
  // That nobody holds the copy means something only after somebody did. False at first changes
  // nothing, and false after true takes the document away.
  computer.held = false;
  await later(60_000);
  expect(await lying(), 'before the editor has it').toHaveLength(2);
  computer.held = true;
  await later(60_000);
  computer.held = false;
  await later(30_000);
  expect(await lying()).toEqual([copy.folder]);
});

test('an editor that shows itself can still save, whatever the person said', async () => {
  const { copy, copies, file, inFolder, later, lying, workspace } = await laidOpen();
  await writeFile(inFolder('.~lock.Plan.docx#'), '');
  await later();
  copies.released(copy);
  await later(60_000);
  // The person's word takes the document away, but while the mark lies there the folder stays for
  // a late save.
  expect(await lying()).toEqual([copy.folder, join(copy.folder, '.~lock.Plan.docx#')]);
  await writeFile(file, 'late');
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'late' });
});

test('what an editor left when it broke down goes too, some time after the person’s word', async () => {
  const { copy, copies, inFolder, later, lying } = await laidOpen();
  await writeFile(inFolder('.~lock.Plan.docx#'), '');
  await later();
  copies.released(copy);
  // Three turns of an hour. By then a mark that nobody took away no longer counts as a living
  // editor.
  await later(60 * 60_000);
  expect(await lying()).toEqual([]);
});

test('a full disk keeps no document lying open', async () => {
  const { copies, inFolder, disk, later, lying } = await laidOpen();
  // From here on no record can be written either, and the copy has to go without one.
  disk.writesLeft = 0;
  await writeFile(inFolder('.~lock.Plan.docx#'), '');
  await later();
  await rm(inFolder('.~lock.Plan.docx#'));
  await later(60_000);
  await later(60_000);
  expect([await lying(), await copies.all()]).toEqual([[], []]);
});

test('a clock that was ahead keeps nothing lying open', async () => {
  const { computer, copies, copy, inFolder, later, lying, workspace } = await laidOpen();
  // Puts `now` a day back while `elapsed` runs on, so the times of the files on the disk lie in
  // the future.
  computer.setBackMs = 24 * 60 * 60_000;
  await writeFile(inFolder('Plan.pdf'), 'printed');
  await writeFile(inFolder('Plan.docx~'), 'old');
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'first', 'Plan.pdf': 'printed' });
  for (const lying of await copies.all()) copies.released(lying);
  await later(60_000);
  await later(60_000);
  expect(await lying()).not.toContain(copy.folder);
});

test('a save that came while its document was being removed outlasts a kill', async () => {
  const { file, inFolder, folders, later, workspace } = await laidOpen();
  // Builds the state that a kill in the middle of a removal leaves: the document is already moved
  // aside, and an editor has saved into it there.
  await mkdir(inFolder('.kelvora-removing'));
  await rename(file, inFolder('.kelvora-removing/Plan.docx'));
  await writeFile(inFolder('.kelvora-removing/Plan.docx'), 'saved');
  // Must keep the save for the next comparison to find instead of finishing the removal.
  await folders.clearUp();
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'saved' });
});

test('the main side never has more copies to watch than it can', async () => {
  const { id, write, copies, ask } = await laidOpen();
  // Each round changes the document first, so each one gets a new copy: 101 and the first make
  // 102. With two of them closed, 100 are still watched.
  for (let version = 0; version < 101; version += 1) {
    await write(id, `version ${version}`);
    await copies.layOpen(id);
  }
  const closed = ask.mock.calls.filter(([op]) => op === 'close-working-copy');
  // Counts different copies, so one that is closed twice counts once.
  expect(new Set(closed.map(([, { copyId }]) => copyId)).size).toBe(2);
  expect(await copies.all()).toHaveLength(102);
});

test('a removed document is gone from everywhere, until an editor saves it again', async () => {
  const { id, file, keptFiles, copies, copy, later, lying, workspace } = await laidOpen();
  await keptFiles.remove([id]);
  await copies.forget(id);
  expect([await lying(), await workspace()]).toEqual([[copy.folder], {}]);
  // The same words as before the removal: that an editor saved them is what counts, not that they
  // differ.
  await writeFile(file, 'first');
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'first' });
});

test('what the person saves beside it is theirs too, but not what editors leave', async () => {
  const { inFolder, later, workspace } = await laidOpen();
  await writeFile(inFolder('Plan.pdf'), 'printed');
  await writeFile(inFolder('Plan.docx~'), 'old');
  // Temporary files, marks and system files that programs leave, none of which may become a
  // document.
  for (const left of ['~WRL0001.tmp', '~$Plan.docx', '.~Plan.docx', '._Plan.docx', '.DS_Store'])
    await writeFile(inFolder(left), 'old');
  // These resemble the names above, but a dot or a tilde at the front is not enough to pass for a
  // leftover.
  for (const own of ['.Plan.docx', '~Plan 2.docx']) await writeFile(inFolder(own), 'mine');
  await later();
  expect(await workspace()).toEqual({
    ...{ 'Plan.docx': 'first', 'Plan.pdf': 'printed' },
    ...{ '.Plan.docx': 'mine', '~Plan 2.docx': 'mine' },
  });
});

test('what a program saved in folders beside it comes once the document is let go, and they go', async () => {
  const { copy, inFolder, later, workspace, lying } = await laidOpen();
  await writeFile(inFolder('.~lock.Plan.docx#'), '');
  await mkdir(inFolder('Plan_files/more'), { recursive: true });
  await writeFile(inFolder('Plan.html'), 'page');
  for (const name of ['a.png', 'more/a.png', 'more/Plan.docx', '.DS_Store'])
    await writeFile(inFolder(`Plan_files/${name}`), name);
  await later();
  // What lies directly beside the document comes at once, while the folder has to wait for the
  // lock file to go.
  expect(await workspace()).toEqual({ 'Plan.docx': 'first', 'Plan.html': 'page' });
  await rm(inFolder('.~lock.Plan.docx#'));
  for (let turn = 0; turn < 4; turn += 1) await later(60_000);
  // The folders are flattened: each file comes under its bare name, with a number where that is
  // taken, so 'more/a.png' becomes 'a (2).png'.
  expect(await workspace()).toEqual({
    ...{ 'Plan.docx': 'first', 'Plan.html': 'page' },
    ...{ 'a.png': 'a.png', 'a (2).png': 'more/a.png', 'Plan (2).docx': 'more/Plan.docx' },
  });
  expect(await lying()).not.toContain(copy.folder);
});

test('what else stands among the folders keeps no save from coming back, nor comes itself', async () => {
  const { root, file, later, workspace } = await laidOpen();
  const elsewhere = await temporaryFolder();
  await writeFile(join(elsewhere, 'Mine.docx'), 'mine');
  // A link that leads out of the folders must not be followed, or 'Mine.docx' would turn up in the
  // workspace.
  await symlink(elsewhere, join(root, 'linkaway'));
  await writeFile(join(root, 'nofolder'), '');
  await writeFile(file, 'saved');
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': 'saved' });
});

test('half a document takes no other one’s place, and does not keep it from being opened', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // What the editor left in the file, and what it brings beside the untouched document once the
  // copy is released. An empty file brings nothing.
  const left = {
    '': {},
    'PK\x03\x04half': { 'Plan (2).docx': 'PK\x03\x04half' },
    // As a power cut leaves it.
    '\0\0\0\0\0': { 'Plan (2).docx': '\0\0\0\0\0' },
  };
  for (const [torn, others] of Object.entries(left)) {
    const { id, file, later, workspace, copies, lying } = await laidOpen();
    await writeFile(file, torn);
    await later();
    expect(await workspace()).toEqual({ 'Plan.docx': 'first' });
    const [half, ...more] = await copies.all();
    // Until it is released, the torn content stays in its copy, which is marked as failed.
    expect([half?.hasFailed, more]).toEqual([true, []]);
    // A failed copy is not handed out again, so the document can be opened in a new one.
    expect((await copies.layOpen(id)).isNew).toBe(true);
    if (half) copies.released(half);
    await later(60_000);
    expect(await workspace()).toEqual({ 'Plan.docx': 'first', ...others });
    // The folder and document of the new copy, which nobody has released.
    expect(await lying()).toHaveLength(2);
  }
});

test('half of a document with a password does not replace the complete one', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // This document was saved by LibreOffice.
  const complete = await readFile(new URL('with-password.docx', import.meta.url));
  // The beginning of the file is intact, so a look at its first bytes alone would not show that
  // the rest is missing.
  const half = complete.subarray(0, complete.length / 2);
  const { file, later, workspace, copies } = await laidOpen();
  await writeFile(file, complete);
  await later();
  await writeFile(file, half);
  await later();
  expect(await workspace()).toEqual({ 'Plan.docx': String(complete) });
  // After the release no better save is expected, so the half comes in as a document of its own
  // instead of being lost.
  for (const copy of await copies.all()) copies.released(copy);
  await later(60_000);
  expect(await workspace()).toEqual({
    'Plan.docx': String(complete),
    'Plan (2).docx': String(half),
  });
});

test('a copy that no program took leaves nothing behind', async () => {
  const { copy, copies, lying } = await laidOpen();
  // Unlike letting go, this leaves no folder for a late save, and it needs no time to pass.
  await copies.takeBack(copy);
  expect([await lying(), await copies.all()]).toEqual([[], []]);
});
