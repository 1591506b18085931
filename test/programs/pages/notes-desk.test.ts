/*
 * Runs the notes desk against a played workspace and a manual clock. `keep` and `read` stand for
 * the workspace's answers, `held` is what it has, and `kept` maps file ids to contents, among them
 * the deleted notes. Writing on the desk goes out through `keep` after a short wait, changes from
 * elsewhere come in through `told`, and `lost` and `connected` play the connection. The second
 * half follows deleted notes back across pages, windows and locks.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { deletedNotes } from '../../../programs/pages/app/notes/deleted-notes.ts';
import { notesDesk } from '../../../programs/pages/app/notes/notes-desk.ts';
import { unkeptNotes } from '../../../programs/pages/app/notes/unkept-notes.ts';
import { RefusedError } from '../../../programs/pages/app/workspace.ts';
import { DELETED_NOTES_FILE } from '../../../programs/shared/desk.ts';
import type { NotePlace, NotesPage } from '../../../programs/shared/notes.ts';
import { linkedWindows } from '../../support/linked-windows.ts';
import { allSettled, type ManualClock, manualClock } from '../../support/manual-clock.ts';
import { memoryStorage } from '../../support/memory-storage.ts';

const note = (id: string, text: string) => ({ id, text, changedAt: '' });
/**
 * A change as the workspace tells it; a null text means that the note was deleted.
 */
const told = (revision: number, id: string, text: string | null) => ({
  revision,
  id,
  note: text === null ? null : note(id, text),
});

let clock: ManualClock;
let revision: number;
/** What the workspace holds, read two at a time. */
let held: ReturnType<typeof note>[];
const keep = vi.fn<(id: string, text: string | null, ...at: string[]) => Promise<number>>();
const read = vi.fn<(after: NotePlace | null) => Promise<NotesPage>>();
let desk: ReturnType<typeof notesDesk>;
let storage: ReturnType<typeof memoryStorage>;
type DeletedPorts = Parameters<typeof deletedNotes>[0];
let others: DeletedPorts['others'];
/** What the workspace keeps beside the notes, by its ids. */
let kept: Map<string, Blob>;
/**
 * `kept` is looked up at each call, so the fresh map from `beforeEach` is used without building
 * this anew.
 */
const files: DeletedPorts['files'] = {
  read: async id => kept.get(id) ?? null,
  write: async (id, content) => void kept.set(id, content),
};
/**
 * Calling this again plays a page loaded anew, since it shares `storage` with the desk before. A
 * test that replaces `storage` first plays a lock, after which the workspace's files are what is
 * left.
 */
const open = () =>
  notesDesk({
    // Without a time the third argument is left out rather than passed as undefined, because the
    // recorded calls are compared by their length too.
    keep: (id, text, at) => (at === undefined ? keep(id, text) : keep(id, text, at)),
    read,
    unkept: unkeptNotes(storage),
    deleted: deletedNotes({ storage, others, files, clock }),
    typing: { has: () => false, keep: async () => {} },
    clock,
  });
beforeEach(async () => {
  clock = manualClock();
  revision = 0;
  held = [note('a', 'one'), note('b', 'two')];
  // Each kept note gets the next revision, so a test can set `revision` to decide whether our
  // change counts as earlier or later than one it tells.
  keep.mockReset().mockImplementation(async () => {
    revision += 1;
    return revision;
  });
  read.mockReset().mockImplementation(async after => {
    // Begins behind the note named by `after`. With five notes and `after` at the second, `from`
    // is 2, the page brings the third and fourth, and `more` is true as 4 < 5. If that note is
    // gone, -1 + 1 starts at the top.
    const from = after ? held.findIndex(({ id }) => id === after.id) + 1 : 0;
    return { notes: held.slice(from, from + 2), more: from + 2 < held.length };
  });
  storage = memoryStorage();
  others = { postMessage() {}, onmessage: null };
  kept = new Map();
  desk = open();
  desk.connected();
  // Lets the first page of notes arrive, so each test begins with `one` and `two` on the desk.
  await clock.advance(0);
});
const shown = () => desk.view().notes.map(({ text }) => text);

describe('the notes on the desk', () => {
  test('are kept twice a second with their last text, also while the person writes on', async () => {
    // Written every 100 ms from 0 on, `5` is the last text before 500 ms and `10` the last before
    // 1000 ms. Were the wait to start over at each write, nothing would go out until the typing
    // stopped.
    for (let typed = 1; typed <= 10; typed += 1) {
      desk.write('a', `${typed}`);
      expect(desk.view().state).toBe('keeping');
      await clock.advance(100);
    }
    expect(keep.mock.calls).toEqual([
      ['a', '5'],
      ['a', '10'],
    ]);
    expect(desk.view().state).toBe('kept');
  });

  test('are begun one at a time: an empty one waits for whoever wants another', () => {
    const id = desk.add();
    expect(desk.add()).toBe(id);
    desk.write(id, 'new');
    expect(desk.add()).not.toBe(id);
    expect(shown()).toEqual(['', 'new', 'one', 'two']);
  });

  test('stand above the earlier ones also where the clock was set back', async () => {
    // Far ahead of the clock, as if that note were written before the clock was set back. The new
    // note gets one millisecond more, so it still sorts above.
    const changedAt = '2099-01-01T00:00:00.000Z';
    desk.told([{ revision: 1, id: 'c', note: { id: 'c', text: 'earlier', changedAt } }]);
    const id = desk.add();
    await clock.advance(500);
    expect(keep.mock.lastCall).toEqual([id, '', '2099-01-01T00:00:00.001Z']);
  });

  test('hold what was typed against all that is told of it too late', async () => {
    desk.write('a', 'mine');
    // `a` has unkept words of ours, so `theirs` is not shown, while the changes to `b` and `c`
    // are.
    desk.told([told(1, 'c', 'new'), told(2, 'b', 'changed'), told(3, 'a', 'theirs')]);
    expect(shown()).toEqual(['new', 'mine', 'changed']);
    // Our write is answered with revision 4, so what is told of `a` at revision 3 afterwards is
    // old. `b` was not written on here and still follows what is told.
    revision = 3;
    desk.flush();
    await clock.advance(0);
    desk.told([told(3, 'a', 'theirs'), told(2, 'b', null)]);
    expect(shown()).toEqual(['new', 'mine']);
  });

  test('show the change that came after ours, though it was told before ours was answered', async () => {
    desk.write('a', 'mine');
    // The other change has revision 2 and ours will be answered with 1, so theirs is the later one
    // and wins as soon as that is known.
    desk.told([told(2, 'a', 'theirs')]);
    desk.flush();
    await clock.advance(0);
    expect(shown()).toEqual(['theirs', 'two']);
  });

  test('are read on as the person reaches them, each once', async () => {
    held.push(note('c', 'three'), note('d', 'four'), note('e', 'five'));
    desk.lost();
    desk.connected();
    await clock.advance(0);
    expect(shown()).toEqual(['one', 'two']);
    // The second call comes while the first is still reading and must not fetch the same page
    // again.
    desk.readOn();
    desk.readOn();
    // Changed while it is being read: what the reading brings of it is old.
    desk.told([told(1, 'd', 'four!'), told(2, 'c', null)]);
    await clock.advance(0);
    expect(shown()).toEqual(['four!', 'one', 'two']);
    desk.readOn();
    await clock.advance(0);
    expect(shown()).toEqual(['four!', 'one', 'two', 'five']);
    // One reading in `beforeEach`, one after the reconnect, one for the doubled `readOn` and one
    // for the last page. As nothing is left then, a further `readOn` asks for nothing.
    expect(read).toHaveBeenCalledTimes(4);
    desk.readOn();
    expect(read).toHaveBeenCalledTimes(4);
  });

  test('are read anew after a loss, as far as before, in their places', async () => {
    held.push(note('c', 'three'));
    desk.lost();
    desk.connected();
    await clock.advance(0);
    desk.readOn();
    await clock.advance(0);
    desk.write('b', 'mine');
    desk.lost();
    expect(desk.view().state).toBe('connecting');
    // The workspace now lists `c` before `a`. Notes already on the desk stay in their order a, b,
    // c, and `d`, which is new to it, goes on top.
    held = [note('d', 'new'), note('c', 'three!'), note('a', 'one'), note('b', 'two')];
    // The first reading after the reconnect fails, so the notes come with a later try within the
    // two seconds.
    read.mockRejectedValueOnce(new Error('away'));
    desk.connected();
    await clock.advance(2000);
    expect(shown()).toEqual(['new', 'one', 'mine', 'three!']);
  });

  test.each([
    ['notKept', new Error('away')],
    ['noRoom', new RefusedError(507)],
  ])('are tried again until they are kept, and meanwhile it says %s', async (state, error) => {
    keep.mockRejectedValueOnce(error);
    desk.write('b', 'two!');
    await clock.advance(500);
    expect(desk.view().state).toBe(state);
    await clock.advance(2000);
    // The first try at 500 ms is refused, and the second, within two more seconds, succeeds.
    expect([keep.mock.calls.length, desk.view().state]).toEqual([2, 'kept']);
  });

  test.each([
    ['the page goes', () => desk.flush()],
    ['the workspace is back', () => desk.connected()],
  ])('are tried again at once when %s, all of them', async (_, happens) => {
    keep.mockRejectedValue(new Error('away'));
    desk.write('a', 'one!');
    desk.write('b', 'two!');
    await clock.advance(500);
    // Forgets the calls made so far but goes on rejecting, so what follows is due to `happens`
    // alone, with no time passing.
    keep.mockClear();
    happens();
    await clock.advance(0);
    expect(keep.mock.calls).toEqual([
      ['a', 'one!'],
      ['b', 'two!'],
    ]);
  });

  test('all go out with the page, though the workspace is still busy with what came before', async () => {
    // The first write is never answered. A flush that waited for it would lose the later words
    // with the page.
    keep.mockReturnValue(new Promise(() => {}));
    desk.write('a', 'one!');
    await clock.advance(500);
    desk.write('a', 'one!!');
    desk.write('b', 'two!');
    void desk.flush();
    // A second flush finds everything already sent and must not send it twice.
    void desk.flush();
    await clock.advance(0);
    expect(keep.mock.calls).toEqual([
      ['a', 'one!'],
      ['a', 'one!!'],
      ['b', 'two!'],
    ]);
  });

  test('stand where they were when the page broke off before they were kept', async () => {
    keep.mockRejectedValue(new Error('away'));
    desk.write('b', 'two!');
    desk.remove('a');
    const id = desk.add();
    desk.write(id, 'new');
    // The old desk is dropped while nothing was kept. The new one has to combine what the page's
    // storage says with what it reads: `a` stays deleted, `b` has its new text and the new note is
    // on top.
    desk = open();
    desk.connected();
    await clock.advance(0);
    expect([shown(), desk.isKept()]).toEqual([['new', 'two!'], false]);
    keep.mockReset().mockResolvedValue(1);
    await clock.advance(2000);
    // Builds one entry per id from the calls, the last one winning, so repeated tries don't
    // disturb the comparison.
    expect(Object.fromEntries(keep.mock.calls)).toEqual({ a: null, b: 'two!', [id]: 'new' });
    expect(open().isKept()).toBe(true);
  });

  test('go on with what a page left that a lock took away', async () => {
    const unkept = [
      { id: 'a', text: null },
      { id: 'b', text: 'two!' },
      { id: 'c', text: 'new' },
    ];
    // Here the unkept notes come with the reading instead of from the page's storage, and the desk
    // still has to keep them itself.
    read.mockResolvedValue({ notes: held, more: false, unkept });
    desk = open();
    desk.connected();
    await clock.advance(0);
    expect([shown(), desk.isKept()]).toEqual([['new', 'two!'], false]);
    await clock.advance(500);
    expect(Object.fromEntries(keep.mock.calls)).toEqual({ a: null, b: 'two!', c: 'new' });
    expect(desk.view().state).toBe('kept');
  });

  test('believe a backend that counts anew after a loss', async () => {
    desk.write('a', 'x');
    await clock.advance(500);
    desk.lost();
    held = [note('a', 'y')];
    desk.connected();
    await clock.advance(0);
    expect(shown()).toEqual(['y']);
    // Our own write of `a` already had revision 1. After the loss the same number stands for a
    // newer change, which has to be taken.
    desk.told([told(1, 'a', 'z')]);
    expect(shown()).toEqual(['z']);
  });

  test('come back one after the other, each to its place, whatever came meanwhile', async () => {
    const changedAt = '2026-01-01T00:00:00.000Z';
    desk.told([{ revision: 1, id: 'b', note: { id: 'b', text: 'two', changedAt } }]);
    desk.remove('a');
    desk.remove('b');
    desk.write(desk.add(), 'new');
    await clock.advance(60_000);
    // The last one deleted comes back first, although another note was begun and a minute passed
    // in between.
    expect(desk.restore()).toBe('b');
    expect(shown()).toEqual(['new', 'two']);
    await clock.advance(60_000);
    expect(desk.restore()).toBe('a');
    expect(shown()).toEqual(['new', 'one', 'two']);
    expect(desk.restore()).toBeNull();
    await clock.advance(500);
    // Its place is the same when the notes are read anew.
    expect(keep.mock.calls).toContainEqual(['b', 'two', changedAt]);
  });

  test('come back in another window too, also in one that opens later', async () => {
    let link = linkedWindows();
    const openWindow = () =>
      deletedNotes({ storage: memoryStorage(), others: link(), files, clock });
    const first = openWindow();
    first.add(note('a', 'one'), null);
    const second = openWindow();
    second.add(note('b', 'two'), null);
    // Both windows share one pile: `first` takes what `second` deleted last, and then `second`
    // takes what is left.
    expect([first.take()?.note.id, second.take()?.note.id]).toEqual(['b', 'a']);
    expect([first.isOffered(), first.take()]).toEqual([false, undefined]);
    first.add(note('a', 'one'), null);
    await allSettled();
    // After a lock none of them knows more than the workspace does.
    link = linkedWindows();
    openWindow();
    const later = openWindow();
    await allSettled();
    expect(later.take()?.note.id).toBe('a');
  });

  test('come back also where an earlier version has left them', async () => {
    // Taken from the played clock, because the age of a deleted note counts and one too old would
    // not come back.
    const deletedAt = new Date(clock.now()).toISOString();
    const deleted = [
      { note: note('a', 'some lines'), next: 'b', deletedAt, isPart: true },
      { note: note('b', 'two'), next: null, deletedAt },
    ];
    await files.write(DELETED_NOTES_FILE, new Blob([JSON.stringify({ deleted, isOffered: true })]));
    const later = deletedNotes({ storage: memoryStorage(), others, files, clock });
    await allSettled();
    // The file lists the latest deletion last, so `two` comes first. `isOffered` is asked before
    // `take` in each pair: the offer ends with the first one, yet the second can still be taken.
    expect([later.isOffered(), later.take()?.note.text]).toEqual([true, 'two']);
    expect([later.isOffered(), later.take()?.note.text]).toEqual([false, 'some lines']);
  });

  test('stand where they stood also after they were written on', async () => {
    const changedAt = '2026-01-01T00:00:00.000Z';
    desk.told([{ revision: 1, id: 'b', note: { id: 'b', text: 'two', changedAt } }]);
    for (const text of ['two, three', 'two, three, four']) {
      desk.write('b', text);
      await clock.advance(500);
      // The time passed on is the note's own, not that of the writing, so it keeps its place when
      // read anew.
      expect(keep).toHaveBeenLastCalledWith('b', text, changedAt);
    }
  });

  test('come back to their place where the person names one', () => {
    desk.told([told(1, 'c', 'new')]);
    desk.remove('c');
    desk.remove('a');
    // The latest deletion stands first in this list. Naming `c` takes it out of turn, and a plain
    // `restore` then goes on with `a`.
    expect(desk.view().deleted.map(({ id }) => id)).toEqual(['a', 'c']);
    expect([desk.restore('c'), shown()]).toEqual(['c', ['new', 'two']]);
    expect([desk.restore(), shown()]).toEqual(['a', ['new', 'one', 'two']]);
  });

  test('are offered back after a deletion until the person writes on', async () => {
    desk.remove('b');
    await clock.advance(60_000);
    expect(desk.view().offersUndo).toBe(true);
    desk.write('a', 'one more');
    // Writing withdraws the offer, but the deleted note stays in the list and can be restored from
    // there.
    expect(desk.view()).toMatchObject({ offersUndo: false, deleted: [{ text: 'two' }] });
  });

  test('come back after a deletion also when the page was loaded anew', async () => {
    desk.remove('b');
    await clock.advance(500);
    expect([shown(), desk.view().offersUndo]).toEqual([['one'], true]);
    held = [note('a', 'one')];
    desk = open();
    desk.connected();
    await clock.advance(0);
    desk.restore();
    await clock.advance(500);
    expect(shown()).toEqual(['one', 'two']);
    expect(keep.mock.calls).toEqual([
      ['b', null],
      ['b', 'two'],
    ]);
    // What was restored is gone from the page's storage as well, or the next page would bring it
    // back a second time.
    expect(open().restore()).toBeNull();
  });

  test('come back after a lock, for some days', async () => {
    const afterLock = async () => {
      // An empty storage leaves the new desk with the workspace's files and notes alone.
      storage = memoryStorage();
      desk = open();
      desk.connected();
      await allSettled();
    };
    desk.remove('b');
    await clock.advance(500);
    held = [note('a', 'one')];
    await afterLock();
    expect(desk.view().offersUndo).toBe(true);
    // The text is the same as before, yet writing it ends the offer, and that has to reach the
    // file too.
    desk.write('a', 'one');
    await afterLock();
    expect(desk.view().offersUndo).toBe(false);
    // What is deleted next takes the place of nothing.
    desk.remove('a');
    held = [];
    await clock.advance(60 * 60_000);
    await afterLock();
    expect([desk.restore(), desk.restore(), desk.restore()]).toEqual(['a', 'b', null]);
    // Joins the files' contents, to show that the words of an outdated note leave the disk and
    // aren't merely hidden.
    const inFile = async () =>
      (await Promise.all([...kept.values()].map(one => one.text()))).join();
    desk.remove('a');
    await allSettled();
    expect(await inFile()).toContain('"one"');
    await clock.advance(4 * 24 * 60 * 60_000);
    await afterLock();
    expect(desk.restore()).toBeNull();
    expect(await inFile()).not.toContain('"one"');
  });

  test('can still come back once another one was begun with the same words', async () => {
    desk.remove('b');
    const id = desk.add();
    // The new note has the same words as the deleted one for a moment. That must not count as `b`
    // having come back.
    desk.write(id, 'two');
    desk.write(id, 'two more');
    expect(desk.restore()).toBe('b');
  });

  test('are no second time there where the computer failed as they were deleted', async () => {
    desk.remove('b');
    await allSettled();
    // The workspace still holds `b`, while its file of deleted notes already names it. Since `b`
    // is on the desk, restoring must bring nothing, or it would stand there twice or lose its new
    // words.
    storage = memoryStorage();
    desk = open();
    desk.connected();
    await allSettled();
    desk.write('b', 'two, and more');
    expect([desk.restore(), shown()]).toEqual([null, ['one', 'two, and more']]);
  });
});
