/*
 * Follows a draft file out of stored data into the notes, with a real database and file store in
 * temporary folders. `workspace` builds this once per test; each `start` then plays another start
 * of the program over the same data, while `state` can fill the disk or make the removal hang. The
 * tests compare `texts` with `isDraftThere`: the file may go once its text is in the notes, and
 * the text may be neither lost nor doubled. The last test brings back the desk that was stored
 * beside the draft.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, it } from 'vitest';
import { DRAFT_FILE, keepEarlierDraft } from '../../programs/backend/files/earlier-draft.ts';
import { followedNotes } from '../../programs/backend/web/notes.ts';
import { openDesk } from '../../programs/pages/app/desk/desk.ts';
import { DESK_FILE } from '../../programs/shared/desk.ts';
import type { Engine } from '../../programs/shared/engine-calls.ts';
import { fileStore, withFile } from '../../programs/shared/files/file-store.ts';
import type { NotesPage } from '../../programs/shared/notes.ts';
import type { WorkspaceRoots } from '../../src/shared/contracts/engine-module.ts';
import { manualClock } from '../support/manual-clock.ts';
import { memoryStorage } from '../support/memory-storage.ts';
import { installation, openedDatabase, restored } from './stored-profile.ts';

const DRAFT = 'טיוטה של יום אחר\n\nA draft of an earlier day';
const NOTE = 'A note of an earlier day';

type Stored = Awaited<ReturnType<typeof installation>>;
const onDisk = async ({ engineRoot, fileStorageRoot }: Stored): Promise<WorkspaceRoots> => ({
  root: engineRoot,
  fileStoreRoot: fileStorageRoot,
});
/**
 * Gives the same shape as `onDisk`, so one test body can run over the installation and over a
 * restored backup.
 */
const inBackup = ({ folder, keyFor }: Stored) =>
  restored(join(folder, 'with-draft.kelvora-backup'), keyFor);

async function workspace(rootsOf: (stored: Stored) => Promise<WorkspaceRoots> = onDisk) {
  const stored = await installation();
  const { root, fileStoreRoot } = await rootsOf(stored);
  const calls = await openedDatabase(root, stored.keyFor);
  const files = fileStore(fileStoreRoot, stored.keyFor('fileStorage'));
  const clock = manualClock(Date.UTC(2027, 0, 1));
  /** For so many notes the disk has room. */
  const state = { room: 99, isKilled: false };
  // Calls the database directly in this process. Only `writeNote` looks at the room left; reading
  // and removing work on a full disk too.
  const engine: Engine = {
    readPerson: async () => null,
    writePerson: async () => {},
    listNotes: async after => calls.listNotes({ after }) as NotesPage,
    findNotes: async words => calls.findNotes({ words }) as NotesPage,
    async writeNote(note) {
      // Thrown before the database is touched, so a refused note leaves nothing behind and uses up
      // no room.
      if (state.room === 0) throw new Error('full');
      state.room -= 1;
      calls.writeNote({ note });
    },
    removeNote: async id => void calls.removeNote({ id }),
  };
  // The clock moves on first, so a later start has a later time. `followedNotes` is made anew, and
  // only the database, the files and `state` carry over from one start to the next.
  async function start() {
    await clock.advance(1_000);
    const notes = followedNotes(engine, clock);
    // A promise that never settles stands for a kill between writing the note and removing the
    // file. `start` still returns, so `keepEarlierDraft` must not wait for the removal; this is
    // also why the tests poll for the file's end.
    const remove = (id: string) =>
      state.isKilled ? new Promise<void>(() => {}) : files.remove(id);
    await keepEarlierDraft({ files: { ...files, remove }, engine, notes, clock });
    return notes;
  }
  const texts = async () => (await engine.listNotes(null)).notes.map(({ text }) => text);
  const isDraftThere = async () => (await withFile(files, DRAFT_FILE, async () => true)) ?? false;
  return { clock, state, engine, files, start, texts, isDraftThere };
}

it.each([
  ['on the disk', onDisk],
  ['in a backup', inBackup],
])('makes a note of the draft that an earlier version left %s', async (_, rootsOf) => {
  const { start, texts, isDraftThere } = await workspace(rootsOf);
  expect([await texts(), await isDraftThere()]).toEqual([[NOTE], true]);
  await start();
  // Both sides are sorted, as the order of the two notes does not matter here.
  expect((await texts()).toSorted()).toEqual([NOTE, DRAFT].toSorted());
  await expect.poll(isDraftThere).toBe(false);
});

it('makes several notes of a very long draft, whole and in its order, also where a kill came between', async () => {
  const { state, files, start, texts, isDraftThere } = await workspace();
  const draft = Array.from({ length: 50_000 }, (_, line) => `${line}\n`).join('');
  await files.write(DRAFT_FILE, Readable.from([Buffer.from(draft)]));
  // Two parts find room and the third is refused, so the first start leaves three texts: the old
  // note and two parts. The next start has to complete the draft without repeating those two.
  state.room = 2;
  await start();
  expect(await texts()).toHaveLength(3);
  state.room = 99;
  await start();
  await expect.poll(isDraftThere).toBe(false);
  // The list has the parts in reading order with the old note last. Reversing it puts the old note
  // first; the parts are then turned back before they are joined.
  const [note, ...parts] = (await texts()).toReversed();
  expect([note, parts.reverse().join('') === draft]).toEqual([NOTE, true]);
});

it('makes no second note of a draft where a kill came before its end', async () => {
  const { clock, state, engine, start, texts, isDraftThere } = await workspace();
  state.isKilled = true;
  await start();
  expect([(await texts()).length, await isDraftThere()]).toEqual([2, true]);
  // More than are read at once.
  for (let place = 0; place < 60; place += 1) {
    // One second ahead of the clock, so these notes stand above the one made from the draft and
    // push it out of the first listing.
    const changedAt = new Date(clock.now() + 1_000).toISOString();
    await engine.writeNote({ id: randomUUID(), text: '', changedAt });
  }
  state.isKilled = false;
  await start();
  await expect.poll(isDraftThere).toBe(false);
  // One listing holds just the 60 empty notes. With those gone, the draft's note and the old one
  // remain; a second note of the draft would change this result.
  for (const { id } of (await engine.listNotes(null)).notes) await engine.removeNote(id);
  expect(await texts()).toEqual([DRAFT, NOTE]);
});

it('gives a draft that a full disk keeps from the notes to the first page, and lets it go later', async () => {
  const { clock, state, start, texts, isDraftThere } = await workspace();
  state.room = 0;
  await start();
  // Killed before any page came.
  const notes = await start();
  // What the disk refused comes to the page as `unkept`, with an id under which the page can write
  // it.
  const { unkept = [] } = await notes.list(null);
  expect(unkept).toMatchObject([{ text: DRAFT }]);
  await clock.advance(10_000);
  expect([await texts(), await isDraftThere()]).toEqual([[NOTE], true]);
  state.room = 99;
  // Written under the id that was handed out, the page's longer text counts as the draft's note,
  // and the file may go. Until then the file had to stay, even after ten seconds.
  for (const { id } of unkept) await notes.write(id, `${DRAFT}, written on`);
  await clock.advance(2_000);
  await expect.poll(isDraftThere).toBe(false);
  expect(await texts()).toContain(`${DRAFT}, written on`);
});

it('brings back the desk on which the draft stood, with the tabs that were open', async () => {
  const { files } = await workspace();
  const earlier = await withFile(files, DESK_FILE, file => text(file.read()));
  const desk = openDesk({ storage: memoryStorage(), size: () => ({ width: 1000, height: 700 }) });
  desk.bringBack(JSON.parse(earlier ?? ''));
  // A higher `level` lies nearer the top, so the notes window comes first and the browser, whose
  // tabs are checked, is at index 1.
  const fromTop = desk.windows().toSorted((one, other) => other.level - one.level);
  expect(fromTop.map(({ room }) => room)).toEqual(['notes', 'browser']);
  expect(fromTop[1]?.tabs?.open).toMatchObject([{ address: 'https://example.com/' }]);
});
