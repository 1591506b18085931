import { setImmediate } from 'node:timers/promises';
import { expect, it, vi } from 'vitest';
import { followBrokenOff, missingOf } from '../../../programs/pages/app/files/broken-off.ts';
import { type KeptFile, keptFiles } from '../../../programs/pages/app/files/kept-files.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedTasks } from '../../support/played-tasks.ts';

/** A workspace that refuses every change while it is away. */
function workspace() {
  const held = new Map<string, Blob>();
  const state = { isAway: false };
  const change = (run: () => unknown) => {
    if (state.isAway) throw new Error('away');
    run();
  };
  let all: readonly KeptFile[] = [];
  let hear = (_: readonly KeptFile[]) => {};
  const list = (next: readonly KeptFile[]) => {
    all = next;
    hear(all);
  };
  const clock = manualClock();
  const others = (id: string) => all.filter(file => file.id !== id);
  const { page } = playedTasks(clock);
  const { tasks } = page();
  const kept = keptFiles({
    tasks,
    files: {
      read: async (id: string) => held.get(id) ?? null,
      write: async (id: string, content: Blob) => change(() => held.set(id, content)),
      remove: async (id: string) => change(() => held.delete(id)),
    },
    listed: {
      follow(told) {
        hear = told;
      },
      followOutside() {},
      askOutside: async () => {},
      addressOf: () => '',
      readBeginning: async () => new Uint8Array(),
      add: async file => change(() => list([file, ...others(file.id)])),
      remove: async id => change(() => list(others(id))),
    },
    clock,
  });
  return { kept, state, clock, otherPage: page() };
}

it('a file is tried again until the workspace has it', async () => {
  const { kept, state, clock } = workspace();
  state.isAway = true;
  const adding = kept.add('one', new Blob(['1']));
  await clock.advance(0);
  expect([kept.state(), kept.all()]).toEqual(['notKept', null]);
  const settled = kept.tasks.settled();
  state.isAway = false;
  await clock.advance(3_000);
  await Promise.all([adding, settled]);
  expect([kept.state(), kept.all()?.length]).toEqual(['kept', 1]);
});

it('a file that can no longer be read is given up, and nothing waits for it', async () => {
  const { kept, state } = workspace();
  state.isAway = true;
  const gone = new Blob(['1']);
  gone.stream = () => new ReadableStream({ start: stream => stream.error(new Error('gone')) });
  await expect(kept.add('one', gone)).rejects.toThrow('gone');
  await kept.tasks.settled();
  expect(kept.state()).toBe('kept');
});

it('files that come one by one are waited for as a whole', async () => {
  const { kept, clock } = workspace();
  async function addBoth() {
    for (const name of ['one', 'two']) {
      // The program looks at each of them first.
      await setImmediate();
      await kept.add(name, new Blob([name]));
    }
  }
  const added = kept.bring(['one', 'two'], addBoth);
  const settled = kept.tasks.settled().then(() => kept.all()?.length);
  await added;
  await clock.advance(0);
  expect(await settled).toBe(2);
});

it('of a thousand files that broke off the last ones are told', async () => {
  const { kept, clock, otherPage } = workspace();
  const names = Array.from({ length: 1000 }, (_, at) => `Photo ${at}`);
  otherPage.tasks.begin('adding', names);
  await clock.advance(400);
  otherPage.end();
  await clock.advance(0);
  const [task] = kept.tasks.brokenOff();
  expect(task && missingOf(task, kept).at(-1)).toBe('Photo 999');
});

it('a file that grows stands there once, as it was given last', async () => {
  const { kept } = workspace();
  const keep = kept.begin('one');
  await keep(new Blob(['1']));
  await keep(new Blob(['123']));
  expect(kept.all()?.map(({ name, size }) => [name, size])).toEqual([['one', 3]]);
  const [{ id } = { id: '' }] = kept.all() ?? [];
  expect(await (await kept.open(id))?.text()).toBe('123');
});

it('no name in the list is turned around by marks of direction', async () => {
  const { kept } = workspace();
  await kept.add('invoice\u202efdp.exe', new Blob(['1']));
  expect(kept.all()?.map(({ name }) => name)).toEqual(['invoicefdp.exe']);
});

it('of files that were chosen together only those are told that are missing, until they came', async () => {
  const { kept, clock, otherPage } = workspace();
  const tell = vi.fn();
  followBrokenOff(kept, tell);
  otherPage.tasks.begin('adding', ['one', 'two']);
  await clock.advance(400);
  await kept.add('one', new Blob(['1']));
  otherPage.end();
  await clock.advance(0);
  const missing = () => kept.tasks.brokenOff().map(task => missingOf(task, kept));
  expect([missing(), tell.mock.calls.length]).toEqual([[['two']], 1]);
  await clock.advance(100);
  // As the page does that comes after the next lock.
  followBrokenOff(kept, tell);
  kept.tasks.begin('copy', ['three']);
  await kept.add('two', new Blob(['2']));
  expect([missing(), tell.mock.calls.length]).toEqual([[], 1]);
});

it('a download is told as broken off only where the next page hears nothing of it', async () => {
  const { kept, clock, otherPage } = workspace();
  const tell = vi.fn();
  followBrokenOff(kept, tell);
  await kept.add('other', new Blob(['1']));
  for (const name of ['goes on', 'is gone']) otherPage.tasks.begin('download', [name]);
  await clock.advance(400);
  otherPage.end();
  await clock.advance(500);
  kept.tasks.begin('download', ['goes on']);
  await clock.advance(5_000);
  expect(kept.tasks.brokenOff().map(({ names }) => names)).toEqual([['is gone']]);
  expect(tell).toHaveBeenCalledOnce();
});
