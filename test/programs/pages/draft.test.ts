/*
 * Follows a draft between pages, windows and a workspace that can be out of reach. `workspace`
 * holds the files and the clock, and `open` plays a page: with no storage given it begins empty,
 * as after a lock, and with a storage handed in it is a page loaded anew. The tests then check
 * which of the two copies, the page's or the workspace's, the draft believes.
 */
import { expect, it } from 'vitest';
import { openDraft } from '../../../programs/pages/app/draft/draft.ts';
import { wait } from '../../../src/shared/timers.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { memoryStorage } from '../../support/memory-storage.ts';

/** A workspace that outlives its pages; each page begins with no more than is given. */
function workspace() {
  const clock = manualClock();
  const state = { isAway: false, areNotesKept: true };
  const held = new Map<string, Blob>();
  // Each file operation passes through here first, so while the workspace is away it rejects and
  // leaves `held` untouched.
  const reach = async () => {
    if (state.isAway) throw new Error('away');
  };
  const files = {
    read: (id: string) => reach().then(() => held.get(id) ?? null),
    write: (id: string, content: Blob) => reach().then(() => void held.set(id, content)),
    remove: (id: string) => reach().then(() => void held.delete(id)),
  };
  // While the notes aren't kept this promise never settles, so whatever waits for it waits for
  // good.
  const notesKept = () => (state.areNotesKept ? Promise.resolve() : new Promise<void>(() => {}));
  async function open(storage = memoryStorage()) {
    const draft = openDraft({ storage, files, notesKept, clock });
    draft.take();
    // Lets the first reading of the file settle, or fail, before the test looks at the draft.
    await clock.advance(0);
    return draft;
  }
  return { clock, state, open };
}

it('a draft comes back after a lock that left the page no time', async () => {
  const { clock, open } = workspace();
  const draft = await open();
  draft.write('half');
  draft.write('half a thought');
  await clock.advance(500);
  const next = await open();
  expect(next.text()).toBe('half a thought');
  next.discard();
  await clock.advance(500);
  expect((await open()).text()).toBe('');
});

it('nothing is written over a draft that could not be read yet', async () => {
  const { clock, state, open } = workspace();
  (await open()).write('half a thought');
  await clock.advance(500);
  state.isAway = true;
  const draft = await open();
  // An unread draft must be told apart from an empty one: if it were taken for empty, the empty
  // text could be written over `half a thought`.
  expect(draft.isRead()).toBe(false);
  state.isAway = false;
  await clock.advance(500);
  expect([draft.isRead(), draft.text()]).toEqual([true, 'half a thought']);
});

it('a page loaded anew knows better than the workspace', async () => {
  const { clock, state, open } = workspace();
  (await open()).write('half');
  await clock.advance(500);
  state.isAway = true;
  // The page's own storage has the later words, while the workspace still holds `half` from
  // before.
  const reloaded = await open(memoryStorage({ draft: 'half a thought' }));
  expect(reloaded.text()).toBe('half a thought');
  state.isAway = false;
  await clock.advance(1_000);
  expect((await open()).text()).toBe('half a thought');
});

it('a draft goes from one window to another with its last words', async () => {
  const { clock, open } = workspace();
  const [here, there] = [await open(), await open()];
  // Both windows took the draft as they opened, so one lets go first and a single holder is left.
  await there.letGo();
  here.write('half');
  here.write('half a thought');
  // `take` waits for `letGo` to settle, so the other window reads the file after the last words
  // went into it.
  void here.letGo().then(there.take);
  await clock.advance(1_000);
  expect([here.isRead(), there.text()]).toEqual([false, 'half a thought']);
  there.write('half a thought, and its end');
  void there.letGo().then(here.take);
  await clock.advance(1_000);
  expect([there.isRead(), here.text()]).toEqual([false, 'half a thought, and its end']);
});

it('what became a note is let go only once that note is kept', async () => {
  const { clock, state, open } = workspace();
  const draft = await open();
  draft.write('half a thought');
  await clock.advance(500);
  state.areNotesKept = false;
  draft.discard();
  await clock.advance(5_000);
  // Five seconds after `discard` the file is still there, because removing it waits for
  // `notesKept`.
  expect((await open()).text()).toBe('half a thought');
});

it('a draft for which the page has no room is read from the workspace again', async () => {
  const { clock, open } = workspace();
  const storage = memoryStorage();
  const draft = await open(storage);
  draft.write('half');
  const { setItem } = storage;
  // From here on the page's storage can't take the longer text. It must not be left with `half`,
  // which the next page would believe over the workspace.
  storage.setItem = () => {
    throw new Error('full');
  };
  draft.write('half a thought');
  await clock.advance(1_000);
  storage.setItem = setItem;
  expect((await open(storage)).text()).toBe('half a thought');
});

it('a lock that comes while a draft becomes notes waits until it is gone', async () => {
  const { clock, open } = workspace();
  const draft = await open();
  draft.write('a thought');
  await clock.advance(500);
  // The notes take 2000 ms to be made. `hold` is asked for meanwhile, so it is still open after
  // 500 ms and settles once they are done.
  void draft.become(() => wait(clock, 2000));
  let isHeld = false;
  const held = draft.hold().then(() => {
    isHeld = true;
  });
  draft.write('a thought, and more');
  await clock.advance(500);
  expect(isHeld).toBe(false);
  await clock.advance(2000);
  await held;
  // `a thought` went into the notes, so of `a thought, and more` the words typed meanwhile remain.
  expect((await open()).text()).toBe(', and more');
});
