/*
 * Follows a note whose write fails while the disk is full, once until the disk takes it and once
 * until a page lists it. The engine is a map that refuses writes while `isFull` is set. `told`
 * collects what is reported about notes that wait to be kept.
 */
import { expect, it } from 'vitest';
import { followedNotes } from '../../../programs/backend/web/notes.ts';
import type { Engine } from '../../../programs/shared/engine-calls.ts';
import type { Note } from '../../../programs/shared/notes.ts';
import { manualClock } from '../../support/manual-clock.ts';

it('behind a lock notes are kept as soon as the disk takes them, and until then known', async () => {
  const clock = manualClock();
  const kept = new Map<string, Note>();
  let isFull = true;
  const engine = {
    listNotes: async () => ({ notes: [...kept.values()], more: false }),
    async writeNote(note: Note) {
      if (isFull) throw new Error('full');
      kept.set(note.id, note);
    },
  } as unknown as Engine;
  const told: boolean[] = [];
  const notes = followedNotes(engine, clock, hasSome => told.push(hasSome));

  await expect(notes.write('1', 'milk', '2026-05-04T10:00:00.000Z')).rejects.toThrow('full');
  expect(told).toEqual([]);
  // Until here the rejected write was enough and nothing was told. From the drop on the note is
  // this side's to keep, so it reports true and tries again as time passes.
  notes.drop();
  await clock.advance(10_000);
  expect([told, kept.size]).toEqual([[true], 0]);
  isFull = false;
  await clock.advance(10_000);
  expect(told).toEqual([true, false]);
  expect(kept.get('1')).toMatchObject({ text: 'milk', changedAt: '2026-05-04T10:00:00.000Z' });

  isFull = true;
  await notes.write('1', 'milk and bread').catch(() => {});
  notes.drop();
  // From the unlock on the page tries again, and asks whoever wants to quit.
  expect(await notes.list(null)).toMatchObject({ unkept: [{ id: '1', text: 'milk and bread' }] });
  // Listing hands the unkept note to the page, so false is told although the disk is still full.
  expect(told).toEqual([true, false, true, false]);
});
