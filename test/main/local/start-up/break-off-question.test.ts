/*
 * Checks when a quit has to ask first, judged from the operation and the notes in the state store
 * and from a flag for pages in the Browser. A question carries a signal that is aborted once its
 * reason has gone, so that it can be withdrawn while it is open.
 */
import { expect, it } from 'vitest';
import { createStateStore } from '../../../../src/main/local/application/state-store.ts';
import { breakOffQuestion } from '../../../../src/main/local/start-up/break-off-question.ts';
import { manualClock } from '../../../support/manual-clock.ts';

it('asks before a quit ends a backup or a restore, or loses notes, and only as long as it would', () => {
  const store = createStateStore({ language: 'en', folderRoad: false, clock: manualClock() });
  const asked = () => breakOffQuestion(store, false);
  expect(asked()).toBeNull();
  for (const kind of ['backup', 'restore'] as const) {
    store.set({ operation: { kind, step: 'files' } });
    const question = asked();
    expect(question?.question.message).toMatch(/Closing Kelvora stops it/);
    // Progress within the same operation keeps the question open; only the step "starting"
    // withdraws it and lets a new quit pass unasked.
    store.set({ operation: { kind, step: 'files', done: 1, total: 2 } });
    expect(question?.over.aborted).toBe(false);
    store.set({ operation: { kind, step: 'starting' } });
    expect([question?.over.aborted, asked()]).toEqual([true, null]);
    store.set({ operation: null });
  }
  store.set({ hasUnkeptNotes: true });
  const question = asked();
  expect(question?.question.message).toMatch(/Closing Kelvora loses them/);
  store.set({ hasUnkeptNotes: false });
  expect([question?.over.aborted, asked()]).toEqual([true, null]);
  expect(breakOffQuestion(store, true)?.question.message).toMatch(/a page in the Browser/);
  store.set({ hasUnkeptNotes: true });
  const both = breakOffQuestion(store, true);
  // Withdrawn although the Browser flag was true when the question was made.
  store.set({ hasUnkeptNotes: false });
  expect(both?.over.aborted).toBe(true);
  store.set({ hasUnkeptNotes: true });
  const answered = asked();
  // Once answered, the question no longer follows the store, so keeping the notes afterwards does
  // not abort it.
  answered?.answered();
  store.set({ hasUnkeptNotes: false });
  expect(answered?.over.aborted).toBe(false);
});
