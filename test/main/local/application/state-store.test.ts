/*
 * Checks the rules of the state store: in which order listeners hear nested changes, that
 * `stopping` is final, from when the starting card counts, and how seldom the bar of an update
 * moves. A manual clock that begins at 1,000 makes the times exact.
 */
import { describe, expect, it } from 'vitest';
import { updateProgressBar } from '../../../../src/main/local/application/run/workspace-update.ts';
import { createStateStore } from '../../../../src/main/local/application/state-store.ts';
import { manualClock } from '../../../support/manual-clock.ts';

function make(startedAtMs: number | null = null) {
  const clock = manualClock(1_000);
  const store = createStateStore({ language: 'en', folderRoad: false, clock, startedAtMs });
  return { clock, store };
}

describe('a change of the state', () => {
  it('made by a listener reaches everybody before the one that caused it goes on', () => {
    const { store } = make();
    const heard: string[] = [];
    const hear = (name: string) =>
      store.onState(({ busy, signingIn }) => heard.push(`${name} ${busy} ${signingIn}`));
    hear('first');
    // The first `set` reaches `first`, then this listener, whose own `set` runs through all three
    // before it returns. `last` thus hears the newest state twice and never the older one, and the
    // error thrown here stops nobody.
    store.onState(({ busy, signingIn }) => {
      if (busy && !signingIn) store.set({ signingIn: true });
      throw new Error('A broken listener.');
    });
    hear('last');
    store.set({ busy: true });
    expect(heard).toEqual([
      'first true false',
      'first true true',
      'last true true',
      'last true true',
    ]);
  });

  it('brings nothing back after the stop', () => {
    const { store } = make();
    store.set({ phase: 'stopping' });
    store.set({ phase: 'workspace', busy: true });
    // The phase is held, but the other fields of the same change are still taken.
    expect(store.current()).toMatchObject({ phase: 'stopping', busy: true });
  });
});

describe('the starting card', () => {
  // The clock stands at 1,000: a begin at 400 is kept, one at 5,000 lies ahead of it and gives way
  // to 1,000.
  it.each([
    ['of the run counts from its begin', 400, 400],
    ['counts from now when the clock was set back since', 5_000, 1_000],
  ])('%s', (_, startedAtMs, sinceMs) => {
    expect(make(startedAtMs).store.current().starting).toEqual({
      step: 'preparing',
      progress: null,
      firstStart: false,
      sinceMs,
    });
  });

  it('counts anew each time it shows', async () => {
    const { clock, store } = make(400);
    store.set({ phase: 'recover-key' });
    expect(store.current().starting).toBeNull();
    await clock.advance(500);
    store.startStepIs('vault');
    store.set({ phase: 'starting' });
    // 1,000 and the 500 that passed; the begin at 400 counted for the first showing only.
    expect(store.current().starting).toMatchObject({ step: 'vault', sinceMs: 1_500 });
  });
});

it('moves the bar of an update once for each whole percent', () => {
  const { store } = make();
  const bar = updateProgressBar(store);
  const shown: unknown[] = [];
  store.onState(({ updateProgress }) => shown.push(updateProgress?.done ?? null));
  // 412 and 419 are both 41 percent, so the second is not shown; 420 is 42 percent, and 2,000 is
  // held to the total of 1,000. Later, a total of 0 takes the bar away, and 3 of 2 becomes 2.
  for (const done of [412, 419, 420, 2_000]) bar.step({ step: 'files', done, total: 1_000 });
  bar.step({ step: 'files', done: 1, total: 0 });
  bar.phase({ phase: 'migrating', done: 3, total: 2 });
  bar.phase({ phase: 'checking', done: 1, total: 2 });
  expect(shown).toEqual([412, 420, 1_000, null, 2, null]);
});
