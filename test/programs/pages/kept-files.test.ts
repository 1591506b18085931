import { expect, it } from 'vitest';
import { keptFiles } from '../../../programs/pages/app/files/kept-files.ts';
import { manualClock } from '../../support/manual-clock.ts';

/** A workspace that refuses every change while it is away. */
function workspace() {
  const held = new Map<string, Blob>();
  const state = { isAway: false };
  const change = (run: () => unknown) => {
    if (state.isAway) throw new Error('away');
    run();
  };
  return {
    held,
    state,
    files: {
      read: async (id: string) => held.get(id) ?? null,
      write: async (id: string, content: Blob) => change(() => held.set(id, content)),
      remove: async (id: string) => change(() => held.delete(id)),
    },
  };
}

it('files come back by their names, the newest first', async () => {
  const { files, held } = workspace();
  const clock = manualClock();
  const kept = keptFiles(files, clock);
  await Promise.all([kept.add('one', new Blob(['1'])), kept.add('two', new Blob(['22']))]);
  const again = keptFiles(files, clock);
  await again.read();
  expect(again.all()?.map(({ name, size }) => [name, size])).toEqual([
    ['two', 2],
    ['one', 1],
  ]);
  const [{ id } = { id: '' }] = again.all() ?? [];
  expect(await (await again.open(id))?.text()).toBe('22');
  await again.remove(id);
  expect([again.all()?.length, held.has(id)]).toEqual([1, false]);
});

it('a file is tried again until the workspace has it', async () => {
  const { files, state } = workspace();
  const clock = manualClock();
  const kept = keptFiles(files, clock);
  state.isAway = true;
  const adding = kept.add('one', new Blob(['1']));
  await clock.advance(0);
  expect([kept.state(), kept.all()]).toEqual(['notKept', null]);
  const settled = kept.settled();
  state.isAway = false;
  await clock.advance(2_000);
  await Promise.all([adding, settled]);
  expect([kept.state(), kept.all()?.length]).toEqual(['kept', 1]);
});

it('a file that grows stands there once, as it was given last', async () => {
  const { files } = workspace();
  const kept = keptFiles(files, manualClock());
  const keep = kept.begin('one');
  await keep(new Blob(['1']));
  await keep(new Blob(['123']));
  expect(kept.all()?.map(({ name, size }) => [name, size])).toEqual([['one', 3]]);
});
