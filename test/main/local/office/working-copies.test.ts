/*
 * Runs the working copies service on true files with the real page gate, while the clock, the
 * program start and the internet mark are supplied by the test. A helper writes a first copy and
 * returns controls to save, lock, unlock and wait for notices or log lines. The tests follow a
 * copy from opening through saves to closing, and check what locks, covers and a restart do to the
 * watching. A service begins locked, so tests that open a copy unlock it first.
 */
import { mkdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { describe, expect, onTestFinished, test } from 'vitest';
import { WATCH_LIST_FILE } from '../../../../src/main/local/office/watch-list.ts';
import {
  createWorkingCopies,
  type WorkingCopiesOptions,
} from '../../../../src/main/local/office/working-copies.ts';
import { createPageGate } from '../../../../src/main/page-gate/page-gate.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const OFFER = 'aaaaaaaa/Offer.docx';
const idOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;
const [ID, OTHER_ID] = [idOf(1), idOf(2)];
const NEVER = Number.POSITIVE_INFINITY;

/** The service over true files, with the page gate that the whole program uses. */
async function ground(options: Partial<WorkingCopiesOptions> = {}) {
  // Passing the folder of an earlier service lets a new one find its list and copies, which is how
  // the tests play a restart.
  const folder = options.listDirectory ?? (await temporaryFolder());
  const root = join(folder, 'wc');
  const clock = manualClock();
  const gate = createPageGate();
  const lines: string[] = [];
  const told: string[] = [];
  let epoch: number | null = null;
  // The gate reads the variable at the time it is asked. Null means locked, and services start
  // that way.
  gate.installLocalPageGate({ unlockedEpoch: () => epoch });
  const copies = createWorkingCopies({
    root,
    listDirectory: folder,
    gate,
    clock,
    openFile: async () => '',
    markFromInternet: async () => true,
    log: line => lines.push(line.replace('working-copies ', '')),
    ...options,
  });
  // Notices are shortened to the end of their kind and the last digit of the copy id, as in 'saved
  // 1'. Cover states go into the same array, so the order between both sorts is tested too.
  copies.onNotice(({ kind, copyId }) => told.push(`${kind.slice(13)} ${copyId.slice(-1)}`));
  copies.onCoverNotice(({ state }) => told.push(state));
  onTestFinished(copies.stop);

  const file = (path = OFFER) => join(root, path);
  async function write(text: string, path = OFFER) {
    await mkdir(dirname(file(path)), { recursive: true });
    // As careful editors do.
    await writeFile(`${file(path)}.new`, text);
    await rename(`${file(path)}.new`, file(path));
  }
  // The epoch changes before the service hears of it, so a question to the gate from within that
  // call already gets the new answer.
  const setLock = (now: number | null) => {
    epoch = now;
    copies.workspaceChanged(now !== null);
  };
  await write('first');
  return {
    ...{ folder, root, copies, gate, clock, lines, told, file, write },
    unlock: () => setLock(1),
    lock: () => setLock(null),
    open: (copyId = ID, path = OFFER, deadlineAtMs = NEVER) =>
      copies.open(copyId, path, deadlineAtMs),
    /** Lets time pass until it is told; true files take a moment that no clock here knows. */
    hears: (...notices: string[]) =>
      expect
        .poll(async () => {
          await clock.advance(250);
          return told;
        })
        .toEqual(notices),
    logs: (line: string) =>
      expect
        .poll(async () => {
          await clock.advance(250);
          return lines;
        })
        .toContain(line),
    list: async (): Promise<string[]> => {
      const { copies: listed } = JSON.parse(await readFile(join(folder, WATCH_LIST_FILE), 'utf8'));
      return listed.map(({ copyId }: { copyId: string }) => copyId);
    },
  };
}
/**
 * Some tests mention `it` inside the options that create it. TypeScript cannot infer a constant's
 * type from its own initializer, so they need this name for an annotation.
 */
type Ground = Awaited<ReturnType<typeof ground>>;

const OPENED = { ok: true, backupExcluded: null };
const failed = (code: string) => ({ ok: false, code: `LOCAL_FILES_${code}` });

describe('opening a copy', () => {
  test('tells each save, under the name that the copy has now', async () => {
    const it = await ground();
    it.unlock();
    expect(await it.open()).toEqual(OPENED);
    await it.write('second');
    await it.hears('saved 1');
    // Opened again, it goes on where it stood.
    expect(await it.open(OTHER_ID)).toEqual(OPENED);
    await it.write('third');
    // After the second opening the notice carries the newer id. The single 'watching' line below
    // shows that the running watch was taken over and no second one was started.
    await it.hears('saved 1', 'saved 2');
    expect(it.lines.filter(line => line.startsWith('watching'))).toEqual(['watching count=1']);
    await it.copies.close(ID);
    await it.copies.close(OTHER_ID);
    expect(it.lines.at(-1)).toBe('watch-ended stopped');
  });

  const linked = async (path: string) => {
    await rename(path, `${path}-moved`);
    await symlink(`${path}-moved`, path);
  };
  test.each<[string, (it: Ground) => unknown, string, string]>([
    ['is locked', it => it.lock(), 'FAILED', 'locked'],
    ['is covered', it => it.gate.beginCoverMode(), 'FAILED', 'covered'],
    ['waits for a PIN', it => it.gate.acquireSecretEntryHold(), 'FAILED', 'launch-refused'],
    ['has ended', it => it.copies.stop(), 'FAILED', 'stopped'],
    ['lost the copy', it => rm(it.file()), 'FAILED', 'copy-missing'],
    [
      'lost its folder',
      it => rm(dirname(it.file()), { recursive: true }),
      'FAILED',
      'folder-missing',
    ],
    ['finds a linked copy', it => linked(it.file()), 'PATH_REFUSED', 'copy-refused'],
    ['finds a linked folder', it => linked(dirname(it.file())), 'PATH_REFUSED', 'folder-refused'],
    ['finds a linked root', it => linked(it.root), 'PATH_REFUSED', 'root-refused'],
  ])('starts no program while the workspace %s', async (_, change, answer, reason) => {
    const opened: string[] = [];
    // A start would leave its path in the array, so the empty array at the end shows that the
    // refusal came first.
    const it = await ground({ openFile: async file => String(opened.push(file)) });
    it.unlock();
    // The change follows the unlock, so each case has one obstacle only; before it, the workspace
    // would be locked in all of them.
    await change(it);
    expect(await it.open()).toEqual(failed(answer));
    expect(it.lines).toContain(`open-refused ${reason}`);
    expect(opened).toEqual([]);
  });

  test.each<[string, (it: Ground) => unknown, string, string]>([
    ['the copy was replaced', it => it.write('other'), 'PATH_REFUSED', 'replaced'],
    ['a lock came', it => it.lock(), 'FAILED', 'locked'],
    ['a lock is near', it => it.gate.beginLockPhaseZero(), 'FAILED', 'launch-refused'],
  ])('starts no program when %s while it was examined', async (_, change, answer, reason) => {
    const opened: string[] = [];
    const it: Ground = await ground({
      platform: 'darwin',
      openFile: async file => String(opened.push(file)),
      // The marking runs between the first look at the copy and the start of the program. A change
      // made here slips into that gap, and only a second check just before the start can find it.
      markFromInternet: async () => {
        await change(it);
        return true;
      },
    });
    it.unlock();
    expect(await it.open()).toEqual(failed(answer));
    expect(it.lines).toContain(`open-refused ${reason}`);
    expect(opened).toEqual([]);
  });

  test('watches nothing that no program has open', async () => {
    // The answers are used up in turn. A program that reports a text gives NO_PROGRAM, a rejected
    // start gives FAILED, and neither may leave a watch behind.
    const answers = [async () => 'No program.', () => Promise.reject(new Error('lost'))];
    const it = await ground({ openFile: async () => (await answers.shift()?.()) ?? '' });
    it.unlock();
    expect(await it.open()).toEqual(failed('NO_PROGRAM'));
    expect(await it.open()).toEqual(failed('FAILED'));
    expect(it.lines.filter(line => line.startsWith('watching'))).toEqual([]);
  });

  test('watches a copy whose program answers too late, from before it was opened', async () => {
    const it: Ground = await ground({
      async openFile() {
        // The save happens while the program is starting, and the start never answers. It can be
        // told later only if the copy's state was recorded before the start.
        await it.write('second');
        return new Promise(() => {});
      },
    });
    it.unlock();
    // Not awaited yet, because the deadline lies on the manual clock and the polling in the next
    // line is what moves it. Awaiting here would hang.
    const opened = it.open(ID, OFFER, it.clock.elapsed() + 1_000);
    await it.logs('open-refused late');
    expect(await opened).toEqual(failed('FAILED'));
    await it.hears('saved 1');
  });

  test('knows a hundred copies, of which each may be opened again', async () => {
    const it = await ground();
    it.unlock();
    // The number's upper and lower four bits each become a letter from a to p: 7 gives aaaaaaah
    // and 99 gives aaaaaagd.
    const pathOf = (number: number) =>
      `aaaaaa${String.fromCharCode(97 + (number >> 4), 97 + (number & 15))}/a.docx`;
    for (let number = 0; number < 100; number += 1) {
      await it.write('a', pathOf(number));
      expect(await it.open(idOf(number), pathOf(number))).toEqual(OPENED);
    }
    // The limit counts copies, not ids. This path would be a further copy and is refused, while
    // the same id is accepted for path 7, which is already known.
    expect(await it.open(idOf(100))).toEqual(failed('FAILED'));
    expect(it.lines.at(-1)).toBe('open-refused too-many');
    expect(await it.open(idOf(100), pathOf(7))).toEqual(OPENED);
  });
});

describe('asking whether a copy is still open', () => {
  test('has an answer on Windows alone', async () => {
    const elsewhere = await ground();
    expect(await elsewhere.copies.probe(ID, OFFER)).toEqual({ ok: true, held: null });
    const it = await ground({ platform: 'win32' });
    expect(await it.copies.probe(ID, OFFER)).toEqual({ ok: true, held: false });
    // A missing folder still gives an answer, namely that nothing holds the copy. Once the root is
    // gone as well, the question fails.
    await rm(dirname(it.file()), { recursive: true });
    expect(await it.copies.probe(ID, OFFER)).toEqual({ ok: true, held: false });
    await rm(it.root, { recursive: true });
    expect(await it.copies.probe(ID, OFFER)).toEqual(failed('FAILED'));
  });
});

describe('while nobody may be present', () => {
  test('a lock pauses all; what was saved or removed meanwhile is not told', async () => {
    const it = await ground();
    await it.write('b', 'bbbbbbbb/B.xlsx');
    it.unlock();
    await it.open();
    await it.open(OTHER_ID, 'bbbbbbbb/B.xlsx');
    it.lock();
    expect(it.lines.at(-1)).toBe('paused count=2');
    // One copy is saved and the other removed during the pause. Only the first is resumed, with
    // its present content as the new starting point.
    await it.write('second');
    await rm(it.file('bbbbbbbb/B.xlsx'));
    await it.clock.advance(60_000);
    it.unlock();
    await it.logs('resumed count=1');
    // A minute is far more than a save needs to be told, so a notice for the save made during the
    // lock would show up beside the expected one.
    await it.clock.advance(60_000);
    await it.write('third');
    await it.hears('saved 1');
  });

  test('a lock that comes while the editor starts leaves its copy for the next unlock', async () => {
    const it: Ground = await ground({
      async openFile() {
        // The lock falls inside the start of the program, too late to refuse the opening. The
        // result is still a success, but the watch waits for the next unlock.
        it.lock();
        return '';
      },
    });
    it.unlock();
    expect(await it.open()).toEqual(OPENED);
    expect(it.lines).not.toContain('watching count=1');
    it.unlock();
    await it.logs('resumed count=1');
  });

  test('a cover holds all copies until it is over and no lock is near', async () => {
    const it = await ground();
    it.unlock();
    await it.open();
    it.gate.beginCoverMode();
    expect(it.copies.coverHeld()).toBe(true);
    // The pass begins before the cover ends, so there is no moment without a reason to hold the
    // copies. They stay held for the five seconds below and are let go only when the pass ends
    // too.
    const endPass = it.gate.beginIdleLockPass();
    it.gate.endCoverMode();
    await it.clock.advance(5_000);
    expect(it.told).toEqual(['covered']);
    endPass();
    await it.hears('covered', 'uncovered');
    await it.logs('resumed count=1');
  });

  test('a save before a near lock is kept back, and holds all copies until the lock is called off', async () => {
    const it = await ground();
    it.unlock();
    await it.open();
    const endPass = it.gate.beginIdleLockPass();
    await it.write('second');
    await it.hears('covered');
    // The save was noticed but withheld, and the last comparison in this test shows that it is not
    // made up for later: only the third text is told.
    expect(it.lines).toContain('not-told saved');
    endPass();
    await it.hears('covered', 'uncovered');
    await it.logs('resumed count=1');
    await it.write('third');
    await it.hears('covered', 'uncovered', 'saved 1');
  });

  test('a lock ends what a cover held', async () => {
    const it = await ground();
    it.unlock();
    await it.open();
    it.gate.beginCoverMode();
    it.lock();
    // Compared at once and without moving the clock, so the lock has to end the hold within the
    // same call. Nothing resumes, since the workspace is now locked.
    expect(it.told).toEqual(['covered', 'uncovered']);
    expect(it.copies.coverHeld()).toBe(false);
    expect(it.lines).not.toContain('resumed count=1');
  });
});

describe('after the next start', () => {
  test('the copies still open are watched again from the first unlock', async () => {
    const before = await ground();
    before.unlock();
    // Waits until the first unlock has dealt with the stored list before a copy is opened.
    await before.logs('resumed count=0');
    await before.open();
    // Stopping the service keeps the copy on the list, and so does a service that was never
    // unlocked. Closing the copy, further down, is what takes it off.
    await before.copies.stop();
    expect(await before.list()).toEqual([ID]);

    const unopened = await ground({ listDirectory: before.folder });
    await unopened.copies.stop();
    expect(await unopened.list()).toEqual([ID]);

    const it = await ground({ listDirectory: before.folder });
    it.unlock();
    await it.logs('resumed count=1');
    await it.write('second');
    await it.hears('saved 1');
    await it.copies.close(ID);
    // Polled, so that the test does not depend on the list being written by the time close
    // returns.
    await expect.poll(it.list).toEqual([]);
  });

  test('a list that cannot be read is replaced', async () => {
    const it = await ground();
    await writeFile(join(it.folder, WATCH_LIST_FILE), '{');
    it.unlock();
    await it.logs('list-unreadable');
    await it.open();
    await expect.poll(it.list).toEqual([ID]);
  });
});
