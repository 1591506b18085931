/*
 * Checks the copying of files from the server to a folder on this computer, on a real temporary
 * folder with a scripted server, dialogs and clock. `item` and `file` register how a ticket's
 * fetches are answered, `copy` runs the copy from a page, and `there`, `journal`, `log` and
 * `progress` show what it left behind. Disk operations can be replaced one by one to make them
 * fail. Items must come from the same rig that copies them, since the answers are kept per rig
 * under the ticket.
 */
import { mkdir, readdir, readFile, rename, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { describe, expect, it } from 'vitest';
import { registerCopyToThisComputerIpc } from '../../../../src/main/files/copying/copy-calls.ts';
import { type CopyDisk, copyDisk } from '../../../../src/main/files/copying/copy-disk.ts';
import { createCopyToThisComputer } from '../../../../src/main/files/copying/copy-to-this-computer.ts';
import { createFileSaveToComputerJournal } from '../../../../src/main/files/placing/temps-journal.ts';
import type { Page } from '../../../../src/platform/pages.ts';
import {
  COPY_TO_THIS_COMPUTER_LIMITS,
  type CopyItem,
} from '../../../../src/shared/contracts/copy-to-this-computer.ts';
import { KELVORA_LOCAL } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { keyedQueue } from '../../../../src/shared/queues.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { testPageDesktop } from '../../../support/page-desktop.ts';
import { pageGround } from '../../../support/page-ground.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/** Nothing more is heard of the server. */
const SILENCE = Symbol('silence');
/**
 * Text is sent on and an error breaks the stream. A function runs between two pieces, which lets a
 * test act while a file is half received.
 */
type Piece = string | Error | typeof SILENCE | (() => unknown);
interface Served {
  readonly status?: number;
  readonly body?: readonly Piece[];
  readonly retryAfterMs?: number;
}
/** How the fetches of one file are answered, one after the other; the last one stays. */
type Answers = readonly (Served | Error | typeof SILENCE)[];

/** Passes every wait at once, but for that over a silent server, which ends when it is told to. */
function hurriedClock(): Clock & { readonly waits: readonly number[]; endSilence(): void } {
  // Time moves only when a wait ends, by the length of that wait, so a pause of 30 seconds passes
  // at the next turn of the event loop.
  let time = 0;
  const waits: number[] = [];
  const silences = new Set<() => void>();
  return {
    waits,
    endSilence() {
      for (const end of silences) end();
    },
    now: () => time,
    elapsed: () => time,
    after(ms, run) {
      // Waits of a minute or more are taken as the watch over a silent server. They are kept aside
      // and not listed in `waits`, and giving one up removes it from the set.
      if (ms >= 60_000) {
        silences.add(run);
        return () => silences.delete(run);
      }
      const soon = setImmediate(() => {
        time += ms;
        // Waits of zero are left out, so the list holds real pauses alone.
        if (ms > 0) waits.push(ms);
        run();
      });
      return () => clearImmediate(soon);
    },
  };
}

async function copying(disk: Partial<CopyDisk> = {}) {
  const { desktop, host } = await testDesktop();
  const { pageDesktop, gate, setEpoch } = testPageDesktop(desktop);
  const folder = await temporaryFolder();
  const journal = createFileSaveToComputerJournal('', () => {});
  const clock = hurriedClock();
  const log: string[] = [];
  const answers = new Map<string, Answers[number][]>();
  // Copies that ask for a folder get this one unless a test sets another reply.
  host.reply('dialog.open', () => folder);
  const copies = createCopyToThisComputer({
    desktop: pageDesktop,
    disk: { ...copyDisk, ...disk },
    async fetchTicket(url, signal) {
      // The last 43 characters of the address are the ticket, the length to which `item` pads it.
      const given = answers.get(url.slice(-43)) ?? [];
      // Takes the first answer off the list while more than one is left. The list in the map
      // itself shrinks, so a repeated fetch gets the next answer.
      const [answer] = given.length > 1 ? given.splice(0, 1) : given;
      // Ends the held waits, whose run should abort the signal, and then throws as an aborted
      // fetch would.
      const fallSilent = () => {
        clock.endSilence();
        signal.throwIfAborted();
      };
      if (answer === SILENCE) fallSilent();
      if (!answer || answer instanceof Error) throw answer;
      // Reached for a silence only if nobody aborted the signal. Status 500 ends a copy, so a
      // silence that goes unnoticed cannot pass for one that is tried again.
      const served = answer === SILENCE ? { status: 500 } : answer;
      const { status = 200, body = [], retryAfterMs }: Served = served;
      async function* pieces() {
        for (const piece of body) {
          if (piece instanceof Error) throw piece;
          if (typeof piece === 'string') yield Buffer.from(piece);
          else if (piece === SILENCE) fallSilent();
          else await piece();
          // Looks at the signal after each piece, so a stop made by a function piece keeps the
          // text behind it from being sent.
          signal.throwIfAborted();
        }
      }
      return { status, body: pieces(), cancel() {}, retryAfterMs: retryAfterMs ?? null };
    },
    unlockedEpoch: gate.pageGateEpoch,
    names: keyedQueue(),
    journal,
    clock,
    log: line => log.push(line),
  });
  const newPage = () => desktop.windows.create({ width: 100, height: 100 }).page;
  const page = newPage();

  function item(name: string, size: number, served: Answers, folderPath: string | null = null) {
    // Each item adds one entry to the map, so its size gives each a ticket of its own.
    const ticket = `${answers.size}`.padStart(43, '-');
    // Copies the list, because fetching takes answers off it and the tests share theirs.
    answers.set(ticket, [...served]);
    return { ticket, name, size, folderPath };
  }
  return {
    ...{ copies, page, newPage, folder, host, clock, log, journal, setEpoch, item },
    /** A file that comes as it should. */
    file: (name: string, text = name, folderPath: string | null = null) =>
      item(name, Buffer.byteLength(text), [{ body: [text] }], folderPath),
    copy: (items: readonly CopyItem[], from: Page = page) =>
      copies.copy(from, { items, suggestedName: 'Files' }),
    progress: () => host.sentTo(page).map(({ values: [progress] }) => progress),
    /** Every file below the folder, with what it holds. */
    async there() {
      // Lists whatever files lie there, temporary ones included, so an exact comparison also shows
      // that no half-written file was left.
      const entries = await readdir(folder, { recursive: true, withFileTypes: true });
      const files = entries.filter(entry => entry.isFile());
      const named = files.map(async ({ parentPath, name }) => {
        const path = join(parentPath, name);
        return [path.slice(folder.length + 1), await readFile(path, 'utf8')];
      });
      return Object.fromEntries((await Promise.all(named)).sort());
    },
  };
}

/**
 * Four bytes in two pieces, to fit the size of 4 that the tests announce.
 */
const small = { status: 200, body: ['ab', 'cd'] };
const gone = { status: 404 };

it('copies files into their folders, beside whatever stands there already', async () => {
  const rig = await copying();
  await writeFile(join(rig.folder, 'a.txt'), 'old');
  // Trimming takes just the space from the end of the folder's name. The dot stays, and the copy
  // itself has to drop it: the file lands in Trips/2024.
  const items = [
    rig.file('a.txt', 'new'),
    rig.file('a:b?.pdf', 'odd'),
    rig.file('CON.txt', 'device', 'Trips/2024. '.trim()),
    rig.item('empty', 0, [{}]),
  ];
  expect(await rig.copy(items)).toEqual({
    ...{ ok: true, saved: 4, skipped: 0, blocked: 0 },
    location: rig.folder,
  });
  expect(await rig.there()).toEqual({
    'a.txt': 'old',
    'a (2).txt': 'new',
    'a_b_.pdf': 'odd',
    'Trips/2024/_CON.txt': 'device',
    empty: '',
  });
  expect(rig.journal.list()).toEqual([]);
  // The bytes are 3 for new, 3 for odd, 6 for device and none for the empty file.
  expect(rig.progress().at(-1)).toEqual({ done: 4, total: 4, bytesDone: 12, bytesTotal: 12 });
  // The log line tells counts and the outcome, but no name of a file or folder.
  expect(rig.log).toEqual([
    'local-files copy ended: saved (saved=4 of 4, skipped=0, blocked=0, refused=0)',
  ]);
});

it('goes on in the same folder where more files come than one copy takes', async () => {
  const rig = await copying();
  const { itemsMax } = COPY_TO_THIS_COMPUTER_LIMITS;
  const last = [rig.file('last.txt')];
  const chosen = join(rig.folder, 'last.txt');
  rig.host.reply('dialog.save', () => chosen);
  // A batch of the greatest size counts as one that more files may follow, even though each of its
  // files is gone and nothing is saved.
  await rig.copy(Array.from({ length: itemsMax }, (_, n) => rig.item(`${n}`, 1, [gone])));
  await rig.copy(last);
  await rig.copy(last);
  // The first dialog starts in the folder of the full batch. The second follows a copy of a single
  // file, so it no longer starts there.
  const begun = rig.host.asked('dialog.save').map(({ path }) => path);
  expect(begun).toEqual([chosen, expect.not.stringContaining(rig.folder)]);
});

describe('an answer', () => {
  const broken = new Error('cut');
  // A connection that breaks has a system's code too: only the step tells reading from writing.
  const reset = Object.assign(new Error('cut'), { code: 'ECONNRESET' });
  // The last two columns are the result and the pauses of a second or more. A fetch that fails
  // before its answer is tried again after 1, 2 and 4 seconds; once the answer has begun, a break
  // ends the copy. Status 404 and 403 cost one file, 410 the whole copy. After 429 the pause is
  // one second unless the server names another, and 120 seconds are cut to 30. Twenty such pauses
  // are the most.
  it.each<[string, Answers, object, readonly number[]]>([
    ['that comes whole is saved', [small], { ok: true, saved: 2 }, []],
    ['of a file that is gone is passed over', [gone], { saved: 1, skipped: 1 }, []],
    ['that refuses the file is passed over', [{ status: 403 }], { saved: 1, blocked: 1 }, []],
    ['that the tickets ended ends the copy', [{ status: 410 }], { code: 'ticket_refused' }, []],
    ['that nobody knows ends the copy', [{ status: 500 }], { code: 'interrupted' }, []],
    ['too short ends the copy', [{ body: ['abc'] }], { code: 'interrupted' }, []],
    ['too long ends the copy', [{ body: ['abcd', 'e'] }], { code: 'interrupted' }, []],
    ['that breaks off ends the copy', [{ body: ['ab', reset] }], { code: 'interrupted' }, []],
    [
      'that does not come is asked for three times more',
      [broken, broken, broken, small],
      { saved: 2 },
      [1000, 2000, 4000],
    ],
    ['that keeps silent is asked for again', [SILENCE, small], { saved: 2 }, [1000]],
    [
      'that falls silent ends the copy',
      [{ body: ['ab', SILENCE, 'cd'] }],
      { code: 'interrupted' },
      [],
    ],
    ['that never comes ends the copy', [broken], { code: 'interrupted' }, [1000, 2000, 4000]],
    [
      'that asks to wait is waited for, within bounds',
      [{ status: 429 }, { status: 429, retryAfterMs: 120_000 }, small],
      { saved: 2 },
      [1000, 30_000],
    ],
    [
      'that asks to wait again and again ends the copy',
      [{ status: 429 }],
      { code: 'interrupted' },
      Array(20).fill(1000),
    ],
  ])('%s', async (_, served, result, waits) => {
    const rig = await copying();
    // The first file is always good, so each row also shows that files already saved survive the
    // end of the copy.
    const items = [rig.file('first', '1'), rig.item('second', 4, served)];
    expect(await rig.copy(items)).toMatchObject(result);
    const isSaved = 'saved' in result && result.saved === 2;
    expect(await rig.there()).toEqual({ first: '1', ...(isSaved && { second: 'abcd' }) });
    // Shorter waits belong to other timers of the copy and are no pauses between fetches.
    expect(rig.clock.waits.filter(ms => ms >= 1000)).toEqual(waits);
  });
});

describe('a disk', () => {
  const failing = (code: string) => async () => {
    throw Object.assign(new Error(code), { code });
  };
  // Opens the real file and replaces its `write` alone, so the failure comes when the temporary
  // file already exists and has to be cleaned up.
  const writes = (code: string): Partial<CopyDisk> => ({
    async open(...args) {
      const file = await copyDisk.open(...args);
      return Object.assign(file, { write: failing(code) });
    },
  });
  // Each system code has its own meaning for the person: ENOSPC, EFBIG and EIO fail during
  // writing, EROFS already at opening. A disk that refuses hard links still gets its file by
  // another way. In the last row one byte is free while the two items announce two.
  it.each<[string, Partial<CopyDisk>, object]>([
    ['that fills up', writes('ENOSPC'), { code: 'disk_full', saved: 0, done: 0 }],
    ['that takes no such large file', writes('EFBIG'), { code: 'too_large' }],
    ['that breaks', writes('EIO'), { code: 'write_failed' }],
    ['that cannot be written', { open: failing('EROFS') }, { code: 'location_refused' }],
    ['without links', { link: failing('EPERM') }, { ok: true, saved: 1 }],
    ['that has too little room', { freeBytes: async () => 1 }, { code: 'disk_full' }],
  ])('%s', async (_, disk, result) => {
    const rig = await copying(disk);
    expect(await rig.copy([rig.file('a'), gone404(rig)])).toMatchObject(result);
    expect(await rig.there()).toEqual('ok' in result ? { a: 'a' } : {});
    expect(rig.journal.list()).toEqual([]);
  });

  it('that does not let a half-written file go keeps it in the list for the next start', async () => {
    const rig = await copying({ rm: failing('EIO') });
    // The file breaks off after two of four bytes, and removing the remains fails as well. The
    // journal entry must then stay, or nothing would know of the leftover.
    await rig.copy([rig.item('a', 4, [{ body: ['ab'] }]), gone404(rig)]);
    expect(rig.journal.list()).toHaveLength(1);
    expect(rig.log).toContain(
      'local-files copy: the temporary file stays for the next start (EIO)',
    );
  });

  it('that is pulled out before its folder is flushed leaves the temporary file in the journal', async () => {
    const flushed: string[][] = [];
    const rig = await copying({
      // Records what the folder holds at the moment of the flush and then fails, which shows the
      // order of the steps as well as the effect of the failure.
      async flushFolder(folder) {
        flushed.push(await readdir(folder));
        return failing('EIO')();
      },
    });
    // The file counts as saved although its folder could not be flushed.
    expect(await rig.copy([rig.file('a', 'a', 'Trips'), gone404(rig)])).toMatchObject({ saved: 1 });
    // First the folder that contains the new folder is flushed, then the one that contains the new
    // file.
    expect(flushed.slice(0, 2)).toEqual([['Trips'], ['a']]);
    expect(rig.journal.list()).toHaveLength(2);
  });

  // A second item that is never saved. It makes the copy one of several files, which asks for a
  // folder; a single file would ask for a name instead.
  const gone404 = (rig: Awaited<ReturnType<typeof copying>>) => rig.item('gone', 1, [gone]);
});

it('follows no link out of the chosen folder', async () => {
  const rig = await copying();
  const outside = await temporaryFolder();
  // The link stands inside the chosen folder and leads out of it. The first file is saved, and the
  // copy ends at the one whose folder path runs through the link.
  await symlink(outside, join(rig.folder, 'Trips'));
  const items = [rig.file('a'), rig.file('b', 'b', 'Trips/2024')];
  expect(await rig.copy(items)).toMatchObject({ code: 'location_refused', saved: 1, done: 1 });
  const link = join(outside, 'link');
  await symlink(rig.folder, link);
  rig.host.reply('dialog.open', () => link);
  // The chosen folder may not be a link either, even one that leads to a proper folder.
  expect(await rig.copy(items)).toEqual({ ok: false, code: 'location_refused' });
  // What is left outside is the link that the test itself made.
  expect(await readdir(outside)).toEqual(['link']);
});

it('places nothing that another program changed or led elsewhere while it came', async () => {
  const rig = await copying();
  const [grown, moved] = [join(rig.folder, 'Grown'), join(rig.folder, 'Moved')];
  const outside = join(await temporaryFolder(), 'Moved');
  // Finds the temporary file as the sole entry of its folder and makes it longer than the four
  // bytes that were received.
  async function grow() {
    const [temporary = ''] = await readdir(grown);
    await writeFile(join(grown, temporary), 'more than was announced');
  }
  // Moves the folder away and puts a link to it under the old name, so the path still works but
  // leads to another place.
  async function lead() {
    await rename(moved, outside);
    await symlink(outside, moved);
  }
  const items = [
    rig.item('a', 4, [{ body: ['abcd', grow] }], 'Grown'),
    rig.item('b', 4, [{ body: ['abcd', lead] }], 'Moved'),
  ];
  // The two cases weigh differently: the changed file is done without being saved and the copy
  // goes on, while the folder led elsewhere ends it.
  expect(await rig.copy(items)).toMatchObject({ code: 'location_refused', saved: 0, done: 1 });
  // Even the temporary file in the moved folder is gone, so nothing stays in either place.
  expect([await rig.there(), await readdir(outside)]).toEqual([{}, []]);
});

describe('a copy is stopped', () => {
  type Rig = Awaited<ReturnType<typeof copying>>;
  // In the last row the program is unlocked again when the copy looks, but the epoch is another
  // one. Comparing epochs is what reveals the lock in between.
  it.each<[string, (rig: Rig) => unknown, string]>([
    ['by the person', ({ copies, page }) => copies.cancel(page.id), 'cancelled_partway'],
    ['by the loss of its page', rig => loses(rig), 'cancelled_partway'],
    ['by a lock', ({ copies }) => copies.stopEveryCopy(), 'locked'],
    ['by a lock with an unlock after it', ({ setEpoch }) => setEpoch(2), 'locked'],
  ])('%s, and leaves whole files alone', async (_, stop, code) => {
    const rig = await copying();
    // The stop comes between the two halves of the second file, when the first is in place and the
    // third not begun.
    const second = rig.item('second', 4, [{ body: ['ab', () => stop(rig), 'cd'] }]);
    const answer = await rig.copy([rig.file('first'), second, rig.file('third')]);
    expect(answer).toEqual({ ok: false, code, saved: 1, done: 1 });
    expect(await rig.there()).toEqual({ first: 'first' });
    expect(rig.journal.list()).toEqual([]);
  });

  const loses = ({ host, page }: Rig) =>
    host.fire('page.gone', { page: page.id, reason: 'crashed', code: 1 });

  it('while the person still chooses', async () => {
    const rig = await copying();
    // Cancels from within the open dialog and still returns a folder. The cancel wins: the code is
    // the one without a part saved, and no progress is sent.
    rig.host.reply('dialog.open', () => {
      rig.copies.cancel(rig.page.id);
      return rig.folder;
    });
    const items = [rig.file('a'), rig.file('b')];
    expect(await rig.copy(items)).toEqual({ ok: false, code: 'cancelled' });
    expect([await rig.there(), rig.progress()]).toEqual([{}, []]);
  });
});

it('tells its page how far it came when its work is to stop, and not only when that page is gone', async () => {
  const { ground, host, page, told } = await pageGround();
  const folder = await temporaryFolder();
  host.reply('dialog.open', () => folder);
  const items = ['a', 'b', 'c'].map(name => ({
    ticket: name.repeat(43),
    name,
    size: 0,
    folderPath: null,
  }));
  const module = registerCopyToThisComputerIpc(ground, async (target, signal) => {
    // The third file's ticket is all c, so the work is stopped during its fetch. The stop is not
    // awaited, as this very fetch is part of the work being stopped.
    if (target.endsWith('c')) void module.stopWork?.();
    signal.throwIfAborted();
    return { status: 200, headers: [], body: Readable.from([]), cancel() {} };
  });
  const { copyToThisComputer, onCopyProgress } = KELVORA_LOCAL.files;
  const answer = await page.request(copyToThisComputer.channel, { items, suggestedName: 'Files' });
  expect(answer).toEqual({ ok: false, code: 'locked', saved: 2, done: 2 });
  // The page still lives, so it must hear the final count of two besides getting the answer.
  expect(told().at(-1)).toMatchObject({ channel: onCopyProgress.channel, values: [{ done: 2 }] });
});

it('lets each page copy once at a time, and two pages into one folder', async () => {
  const rig = await copying();
  // Makes new items at each call, so the three copies do not share tickets.
  const files = () => [rig.file('a', 'x'), rig.file('b', 'x')];
  const answers = await Promise.all([
    rig.copy(files()),
    rig.copy(files()),
    rig.copy(files(), rig.newPage()),
  ]);
  // The second copy from the same page is refused while the first runs. The other page's copy goes
  // through, and its files get numbers because the names are taken.
  expect(answers.map(answer => (answer.ok ? answer.saved : answer.code))).toEqual([2, 'busy', 2]);
  expect(Object.keys(await rig.there()).sort()).toEqual(['a', 'a (2)', 'b', 'b (2)']);
  // No epoch at all means locked, and the copy is refused before it begins.
  rig.setEpoch(null);
  expect(await rig.copy(files())).toEqual({ ok: false, code: 'locked' });
});

it('saves one file under the name that the person writes, and only that is shown and opened', async () => {
  const rig = await copying();
  await mkdir(join(rig.folder, 'sub'));
  const place = (name: string) => join(rig.folder, 'sub', name);
  rig.host.reply('dialog.save', () => place('a:b.pdf'));
  const file = rig.file('report.pdf');
  // A name that the person wrote is refused if it does not fit the disk, whereas an announced name
  // like this is quietly altered.
  expect(await rig.copy([file])).toEqual({ ok: false, code: 'invalid_chosen_name' });
  rig.host.reply('dialog.save', () => place('mine.pdf'));
  const location = place('mine.pdf');
  expect(await rig.copy([file])).toMatchObject({ ok: true, saved: 1, location });

  const { copies, page, newPage, host } = rig;
  host.reply('outside.open', () => true);
  expect(await copies.open(page.id, location)).toEqual({ ok: true });
  // A saved place belongs to the page that saved it: another page cannot open it, nor can the same
  // page open the folder around it.
  expect(await copies.open(newPage().id, location)).toEqual({ ok: false });
  expect(await copies.open(page.id, join(rig.folder, 'sub'))).toEqual({ ok: false });
  await copies.reveal(page.id, location);
  // Stopping all copies also forgets the saved places, so of the two calls to reveal one alone
  // reaches the host.
  copies.stopEveryCopy();
  await copies.reveal(page.id, location);
  expect(host.asked('outside.show-in-folder')).toEqual([{ path: location }]);
});
