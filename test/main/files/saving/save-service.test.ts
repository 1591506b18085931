/*
 * Runs the save service against real folders, with a scripted save dialog, a clock moved by hand
 * and a disk whose calls can be replaced one at a time. A save is begin, which asks the person for
 * a place, then chunks in order, then commit, which gives the temporary file its final name. The
 * token from begin ties these steps together and belongs to one window. Many tests end by reading
 * the folder, since the rule behind them is that it holds the old file or the complete new one and
 * no leftovers. The helpers at the end build disks that fail, stall or stop after a given step.
 */
import { chmod, mkdir, readdir, readFile, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { computerDisk, type Disk } from '../../../../src/main/files/placing/disk.ts';
import { sweepAbandonedTemps } from '../../../../src/main/files/placing/sweep-temps.ts';
import { createFileSaveToComputerJournal } from '../../../../src/main/files/placing/temps-journal.ts';
import { createSaveToComputerService } from '../../../../src/main/files/saving/save-service.ts';
import type { Page } from '../../../../src/platform/pages.ts';
import { SAVE_TO_COMPUTER_CHUNK_BYTES } from '../../../../src/shared/contracts/save-to-computer.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { testPageDesktop } from '../../../support/page-desktop.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const FAILED = { ok: false, code: 'write_failed' };

async function saving(disk: Partial<Disk> = {}) {
  const { desktop, host } = await testDesktop();
  const { pageDesktop } = testPageDesktop(desktop);
  const folder = await temporaryFolder();
  const clock = manualClock();
  const lines: string[] = [];
  // Asked anew for each dialog, so a test can change the person's answer between two saves. Null
  // means that they cancelled.
  let choose = (): string | null | Promise<string | null> => join(folder, 'a.pdf');
  host.reply('dialog.save', () => choose());
  // The journal has a folder of its own, so that listing the folder of the saves shows nothing but
  // their files.
  const journalFile = join(await temporaryFolder(), 'pending.json');
  const journal = createFileSaveToComputerJournal(journalFile, () => {});
  const service = createSaveToComputerService({
    desktop: pageDesktop,
    journal,
    clock,
    warn: line => lines.push(line),
    disk: { ...computerDisk, ...disk },
  });
  const window = () => desktop.windows.create({ width: 100, height: 100 });
  const first = window();
  const { page } = first;

  async function begin(text: string, from: Page = page) {
    // The size is declared in UTF-8 bytes, which is also what the chunks are counted in.
    const size = Buffer.byteLength(text);
    const answer = await service.handle(from, { op: 'begin', filename: 'a.pdf', size });
    // Gives the token, or the code of the refusal, as one string, so tests can compare either
    // directly.
    return answer.ok ? String(answer.token) : answer.code;
  }
  const chunk = (token: string, text: string, offset = 0, from: Page = page) =>
    service.handle(from, { op: 'chunk', token, offset, bytes: bytesOf(text) });
  const commit = (token: string, from: Page = page) =>
    service.handle(from, { op: 'commit', token });
  return {
    ...{ service, page, first, window, folder, clock, lines, host, begin, chunk, commit },
    ...{ journal, journalFile },
    choose(next: typeof choose) {
      choose = next;
    },
    async save(text: string, from: Page = page) {
      const token = await begin(text, from);
      // If begin was refused, the token is really an error code; the chunk then fails and its
      // answer is returned.
      const sent = await chunk(token, text, 0, from);
      return sent.ok ? commit(token, from) : sent;
    },
    /** Everything in the folder, once the temporary files have had time to go. */
    async left() {
      // Temporary files may be removed after the answer has been given. Their paths leave the
      // journal when they are gone, so an empty journal is the sign that the folder can be read.
      await expect.poll(() => journal.list()).toEqual([]);
      const names = (await readdir(folder)).sort();
      return Promise.all(names.map(name => readFile(join(folder, name), 'utf8')));
    },
  };
}

it('writes a document in slices and gives it its name once it is whole', async () => {
  const { begin, chunk, commit, left, folder, journal, service, page } = await saving();
  const token = await begin('hello');
  await chunk(token, 'hel');
  // The one file is the temporary one, already in the chosen folder and already in the journal
  // before the document is whole.
  expect([(await readdir(folder)).length, journal.list().length]).toEqual([1, 1]);
  const slice = bytesOf('lo');
  expect(await service.handle(page, { op: 'chunk', token, offset: 3, bytes: slice })).toEqual({
    ok: true,
  });
  // The service takes the buffer over: it is detached afterwards, and the sender cannot use it or
  // change it any more.
  expect(slice.byteLength).toBe(0);
  const path = join(folder, 'a.pdf');
  expect(await commit(token)).toEqual({ ok: true, path });
  expect(await left()).toEqual(['hello']);
  expect(await commit(token)).toEqual(FAILED);
});

it('refuses names, sizes and types in a fixed order, before anybody is asked', async () => {
  const { service, page, host, lines } = await saving();
  // Several cases have two faults at once, and the reason shows which check comes first: with the
  // name ".." and a size of 1.5, the size is reported. The order is part of what is tested, so
  // moving a check can break a case.
  const refusals: readonly (readonly [asked: object, code: string, reason: string])[] = [
    [{ size: 1, more: 1 }, 'write_failed', 'the request carries an unknown key'],
    [{ filename: '..', size: 1.5 }, 'write_failed', 'the size is not a whole number of bytes'],
    [{ filename: '..', size: 209_715_201 }, 'too_large', 'the file is over the size limit'],
    [{ filename: '..', size: 0 }, 'write_failed', 'the file is empty'],
    [{ filename: 'a..pdf' }, 'invalid_name', 'the name has two dots in a row'],
    [
      { filename: `${'é'.repeat(126)}.pdf` },
      'invalid_name',
      'the name is longer than 255 UTF-8 bytes',
    ],
    [{ filename: '\ud800.pdf' }, 'invalid_name', 'the name has a lone surrogate'],
    [
      { filename: 'a\u202e.pdf' },
      'invalid_name',
      'the name has a control or bidi-override character',
    ],
    [{ filename: '../a.pdf' }, 'invalid_name', 'the name has a path or device character'],
    [{ filename: '.pdf' }, 'invalid_name', 'the name starts with a dot'],
    [{ filename: 'a.pdf ' }, 'invalid_name', 'the name starts or ends with whitespace'],
    [
      { filename: 'a .pdf' },
      'invalid_name',
      'the name before the extension ends with a dot or whitespace',
    ],
    [{ filename: 'a.exe' }, 'invalid_name', 'the extension is not pdf, docx or vimra'],
    [{ filename: 'pdf' }, 'invalid_name', 'the name has no extension'],
    [{ filename: 'aux.backup.pdf' }, 'invalid_name', 'the name is a reserved device name'],
    [{ options: { mimeType: 1 } }, 'write_failed', 'the options are malformed'],
    [
      { options: { mimeType: 'text/html' } },
      'invalid_name',
      'the declared type does not match the extension',
    ],
  ];
  for (const [asked, code, reason] of refusals) {
    // What a case gives replaces the valid defaults, so a case with only a name has a fault only
    // in the name.
    const request = { op: 'begin', filename: 'a.pdf', size: 1, ...asked };
    expect(await service.handle(page, request)).toEqual({ ok: false, code });
    expect(lines.at(-1)).toBe(`refused (${code}): ${reason}`);
  }
  expect(host.asked('dialog.save')).toEqual([]);
  // The largest of everything: 250 bytes, one letter and the extension make 255, and the size is
  // exactly 200 MiB. Neither the extension nor the declared type depends on upper or lower case.
  const accepted = {
    filename: `${'é'.repeat(125)}a.PDF`,
    options: { mimeType: 'APPLICATION/PDF' },
  };
  expect(await service.handle(page, { op: 'begin', size: 209_715_200, ...accepted })).toMatchObject(
    {
      ok: true,
    },
  );
});

it('has one save for each window, from the question on', async () => {
  const { begin, choose, save, window, folder, host, left } = await saving();
  // Keeps the first dialog open until the test answers it, so the window is busy though no file
  // exists yet.
  let answer = (_path: string | null) => {};
  choose(() => new Promise(resolve => (answer = resolve)));
  const first = begin('hello');
  expect(await begin('again')).toBe('busy');
  // The first dialog must have been asked before the person's answer is replaced, or it would get
  // the answer meant for the second window.
  await expect.poll(() => host.asked('dialog.save').length).toBe(1);
  choose(() => join(folder, 'b.pdf'));
  expect(await save('other', window().page)).toMatchObject({ ok: true });
  answer(null);
  expect(await first).toBe('cancelled');
  // Cancelling frees the window, which can save again at once.
  choose(() => join(folder, 'a.pdf'));
  expect(await save('hello')).toMatchObject({ ok: true });
  expect(await left()).toEqual(['hello', 'other']);
});

it('puts a file only where the person may mean it to be', async () => {
  const { begin, choose, folder } = await saving();
  await mkdir(join(folder, 'true'));
  await symlink(join(folder, 'true'), join(folder, 'linked'));
  // The target of this link does not exist. The link is refused all the same, so a check that only
  // follows links would not do.
  await symlink(join(folder, 'elsewhere'), join(folder, 'true', 'link.pdf'));
  await mkdir(join(folder, 'true', 'folder.pdf'));
  // The request was for a PDF, so a chosen name with another extension or none is refused. Names
  // are judged again here because the person can type a different one into the dialog.
  const refusals = {
    'a.docx': 'invalid_chosen_name',
    a: 'invalid_chosen_name',
    'con.pdf': 'invalid_chosen_name',
    'linked/a.pdf': 'location_refused',
    'true/link.pdf': 'location_refused',
    'true/folder.pdf': 'location_refused',
    'missing/a.pdf': 'write_failed',
  };
  for (const [name, code] of Object.entries(refusals)) {
    choose(() => join(folder, name));
    expect([name, await begin('hello')]).toEqual([name, code]);
  }
  // No refusal may leave a temporary file in the folder.
  expect((await readdir(folder)).sort()).toEqual(['linked', 'true']);
});

it('leaves nothing behind, whatever ends a save', async () => {
  type Saving = Awaited<ReturnType<typeof saving>>;
  // Each key is the very reason that has to be logged, and each function brings that end about for
  // a save that has 3 of its 5 bytes.
  const ends: Readonly<Record<string, (saving: Saving, token: string) => unknown>> = {
    'the page stopped sending the file': ({ clock }) => clock.advance(60_000),
    'the page ended the save': ({ service, page }, token) =>
      service.handle(page, { op: 'abort', token }),
    'the window was closed': ({ first }) => first.destroy(),
    'the page navigated': ({ page }) => page.load('https://elsewhere.test/'),
    'the page crashed': ({ page }) => page.endProcess(),
    'the user changed': ({ service }) => service.forgetSavedPaths(),
    'a slice is out of order': ({ chunk }, token) => chunk(token, 'lo', 4),
    'a slice has the wrong size': ({ chunk }, token) => chunk(token, 'lo!', 3),
    'the file is incomplete': ({ commit }, token) => commit(token),
  };
  for (const [reason, end] of Object.entries(ends)) {
    const saved = await saving();
    const token = await saved.begin('hello');
    await saved.chunk(token, 'hel');
    // Just under a minute of silence is still allowed, so nothing has been logged before the end
    // comes.
    await saved.clock.advance(59_000);
    expect(saved.lines).toEqual([]);
    await end(saved, token);
    await expect.poll(() => saved.lines).toEqual([`save abandoned: ${reason}`]);
    expect(await saved.left()).toEqual([]);
    expect(await saved.commit(token)).toEqual(FAILED);
  }
});

it('replaces only what the person agreed to, and keeps who may read it', async () => {
  const { begin, chunk, commit, save, folder, left, window } = await saving();
  const path = join(folder, 'a.pdf');
  // Both windows were told that the name is free.
  const other = window().page;
  // Both saves begin while the name is free, so neither person has agreed to replace anything.
  const [first, second] = [await begin('first'), await begin('other', other)];
  await chunk(first, 'first');
  await chunk(second, 'other', 0, other);
  // Either may win, but exactly one: the later commit finds a file that was not there when its
  // question was asked, and has to fail instead of replacing it.
  const [answer, answerOfOther] = await Promise.all([commit(first), commit(second, other)]);
  expect([answer, answerOfOther]).toContainEqual({ ok: true, path });
  expect([answer, answerOfOther]).toContainEqual(FAILED);
  expect(await left()).toEqual([answer.ok ? 'first' : 'other']);

  // The file exists before the next question, so this time replacing it is agreed. The new file
  // takes over the read and write permissions, while the owner's right to execute is dropped: 740
  // becomes 640.
  await chmod(path, 0o740);
  expect(await save('newer')).toEqual({ ok: true, path });
  expect(await left()).toEqual(['newer']);
  expect((await stat(path)).mode & 0o777).toBe(0o640);
});

it('places a file by rename where a disk knows no links, but never over another', async () => {
  const { save, lines, left } = await saving({
    // The fallback is chosen by the error code of the link, and it is logged.
    link: () => Promise.reject(failure('EPERM')),
  });
  expect(await save('hello')).toMatchObject({ ok: true });
  expect(lines).toEqual(['the volume took no hard link (EPERM); placing the file by rename']);
  expect(await left()).toEqual(['hello']);

  const late = await saving({
    async link(_from, to) {
      // Another program takes the name just before the link fails. A rename would silently replace
      // that file, so the fallback has to look first and give up.
      await writeFile(to, 'other');
      throw failure('EPERM');
    },
  });
  expect(await late.save('hello')).toEqual(FAILED);
  expect(await late.left()).toEqual(['other']);
});

it('says that the disk is full, and leaves the old file', async () => {
  const full = () => Promise.reject(failure('ENOSPC'));
  // Each disk is full at another step: opening the temporary file, writing, flushing, and the
  // final rename over the old file.
  const faults: readonly Partial<Disk>[] = [
    { open: full },
    { open: opening(() => ({ write: full })) },
    { open: opening(() => ({ sync: full })) },
    { rename: full },
  ];
  for (const disk of faults) {
    const { begin, chunk, commit, folder, left } = await saving(disk);
    await writeFile(join(folder, 'a.pdf'), 'old');
    const token = await begin('hello');
    const answers = [await chunk(token, 'hello'), await commit(token)];
    // Which call reports the full disk depends on the step that failed, so the answers of all
    // three are searched. After a failed begin the token itself is the code.
    expect([token, ...answers.map(answer => !answer.ok && answer.code)]).toContain('disk_full');
    expect(await left()).toEqual(['old']);
  }
});

it('waits for no disk that stands still, and what it writes late touches no other save', async () => {
  let goOn = () => {};
  const standing = new Promise<void>(resolve => (goOn = resolve));
  let writes = 0;
  const { begin, chunk, commit, clock, lines, left } = await saving({
    open: opening(write => ({
      async write(...args) {
        writes += 1;
        if (writes === 1) await standing;
        return write(...args);
      },
    })),
  });
  const stuck = await begin('stuck');
  const answer = chunk(stuck, 'stuck');
  await clock.advance(60_000);
  // The page gets its answer after a minute although the write has still not returned.
  expect(await answer).toEqual(FAILED);
  expect(lines).toEqual(['save abandoned: the disk stopped making progress']);

  const token = await begin('hello');
  await chunk(token, 'he');
  // The late write is let go in the middle of the second save. It must land in neither the new
  // file nor the folder.
  goOn();
  await chunk(token, 'llo', 2);
  expect(await commit(token)).toMatchObject({ ok: true });
  expect(await left()).toEqual(['hello']);
});

it.each([null, 'old'])(
  'is whole or as it was (%s), at whichever step the program is killed',
  async old => {
    const seen = new Set<string>();
    // Each round starts afresh and kills the program one step later than the last. The loop ends
    // with the first round in which the save finishes before its fatal step, so every step up to
    // there has been tried without their number being known.
    for (let last = 1, isSaved = false; !isSaved; last += 1) {
      const killed = new AbortController();
      const { save, folder, journalFile } = await saving(diskUntil(last, killed));
      if (old !== null) await writeFile(join(folder, 'a.pdf'), old);
      const death = new Promise<null>(resolve =>
        killed.signal.addEventListener('abort', () => resolve(null)),
      );
      // A killed save never settles, because its disk calls hang for good. The abort signal ends
      // the race in its place.
      isSaved = (await Promise.race([save('hello'), death])) !== null;
      const { platform } = process;
      const journal = createFileSaveToComputerJournal(journalFile, () => {});
      // Plays the next start of the program, which clears what the killed one left, using only the
      // journal file.
      await sweepAbandonedTemps({ platform, journal, warn: () => {} });
      const left = await Promise.all(
        (await readdir(folder)).map(name => readFile(join(folder, name), 'utf8')),
      );
      seen.add(left.join());
    }
    // A set keeps the order of first appearance: first the state before, then the whole document.
    // A part of it, or two files at once, would show up as a further entry.
    expect([...seen]).toEqual([old ?? '', 'hello']);
  },
);

it.each([null, 'old'])(
  'the journal keeps the temporary name of a saved file if its folder can’t be flushed (before: %s)',
  async old => {
    const flushed: string[][] = [];
    const { save, folder, journal } = await saving({
      async flushFolder(changed) {
        // Lists the folder at the moment of the flush: by then the temporary name is already gone
        // and only the final one is there.
        flushed.push(await readdir(changed));
        throw failure('EIO');
      },
    });
    if (old !== null) await writeFile(join(folder, 'a.pdf'), old);
    expect(await save('hello')).toMatchObject({ ok: true });
    expect(flushed).toEqual([['a.pdf']]);
    // Without the flush it is not certain that the removal of the temporary name has reached the
    // disk, so the entry stays for a later sweep. The save itself still counts as done.
    expect(journal.list()).toHaveLength(1);
  },
);

it('takes unfinished files away at the very end of the run', async () => {
  const { begin, chunk, service, journal, folder } = await saving();
  const token = await begin('hello');
  await chunk(token, 'hel');
  service.abortAllSync();
  // Checked without waiting for the journal to empty: at the end of a run there is no later moment
  // in which the removal could still happen.
  expect([await readdir(folder), journal.list()]).toEqual([[], []]);
});

it('shows and opens only what the window itself saved, until the workspace locks', async () => {
  const { save, service, page, folder, window } = await saving();
  const path = join(folder, 'a.pdf');
  await save('hello');
  // Asks for both uses of the path at once: the first result is for opening the file, the second
  // for showing it in its folder.
  const found = (id = page.id) =>
    Promise.all([service.savedPathForOpen(id, path), service.savedPathForReveal(id, path)]);
  expect(await found()).toEqual([path, path]);
  expect(await found(window().page.id)).toEqual([null, null]);
  expect(await service.savedPathForOpen(page.id, join(folder, 'b.pdf'))).toBeNull();

  const moved = join(folder, 'moved.pdf');
  await computerDisk.rename(path, moved);
  // A link now stands where the saved file was. It is no longer opened, but its folder can still
  // be shown.
  await symlink(moved, path);
  expect(await found()).toEqual([null, folder]);
  await save('hello');
  service.forgetSavedPaths();
  expect(await found()).toEqual([null, null]);
});

it('takes no slice larger than agreed', async () => {
  const { begin, chunk } = await saving();
  // One byte over the limit for a slice. The declared size is the same, so nothing but the size of
  // the slice can be the fault.
  const text = 'a'.repeat(SAVE_TO_COMPUTER_CHUNK_BYTES + 1);
  expect(await chunk(await begin(text), text)).toEqual(FAILED);
});

function bytesOf(text: string): ArrayBuffer {
  // Every call makes a new buffer, which matters because the service detaches the ones it is
  // given.
  return new TextEncoder().encode(text).buffer;
}

type Sync = () => Promise<unknown>;
type Write = (bytes: Uint8Array, from: number, length: number, at: number) => Promise<unknown>;

/** Files that open as ever, with some of their calls replaced. */
function opening(replace: (write: Write, sync: Sync) => { write?: Write; sync?: Sync }) {
  return async (...args: Parameters<Disk['open']>) => {
    const file = await computerDisk.open(...args);
    // The replacements are laid over the real open file. The originals are bound to it first,
    // since the replacements call them as plain functions.
    return Object.assign(file, replace(file.write.bind(file), file.sync.bind(file)));
  };
}

/** The computer's disk, on which nothing happens any more after so many steps. */
function diskUntil(last: number, killed: AbortController): Disk {
  let steps = 0;
  // Wraps a disk call so that it counts as one step. With a last step of 2, the first call runs as
  // usual, the second does its work but never returns, and from the third on nothing is done at
  // all.
  const counted =
    <Args extends unknown[], T>(run: (...args: Args) => Promise<T>) =>
    async (...args: Args): Promise<T> => {
      steps += 1;
      if (steps > last) return new Promise(() => {});
      const done = await run(...args);
      if (steps < last) return done;
      // The work of this step is on the disk, but the service never learns of it, as when a
      // program dies right after a call.
      killed.abort();
      return new Promise(() => {});
    };
  const { link, rename, rm } = computerDisk;
  const open = opening((write, sync) => ({ write: counted(write), sync: counted(sync) }));
  return {
    ...computerDisk,
    link: counted(link),
    rename: counted(rename),
    rm: counted(rm),
    open: counted(async (...args) => {
      const file = await open(...args);
      // The service hangs after the kill and will not close the file itself, so this does it, or
      // every round would leave one open.
      killed.signal.addEventListener('abort', () => void file.close());
      return file;
    }),
  };
}

function failure(code: string) {
  // Node's own file errors carry their code in the same property, and that is where the service
  // reads it.
  return Object.assign(new Error(code), { code });
}
