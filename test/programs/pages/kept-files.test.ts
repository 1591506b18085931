/*
 * Puts files into the workspace through `playedFiles`, whose `state` can make it unreachable or
 * full, and checks what is said meanwhile and when waiting ends. `kept.add` settles when the file
 * is kept or given up, and `kept.tasks.settled` when nothing is left to wait for.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { playedFiles } from '../../support/played-files.ts';

it('a file is tried again until the workspace has it', async () => {
  const { kept, state, clock } = playedFiles();
  state.isAway = true;
  const adding = kept.add('one', new Blob(['1']));
  await clock.advance(0);
  // The list is null, not empty, as long as the workspace couldn't be asked for it.
  expect([kept.state(), kept.all()]).toEqual(['notKept', null]);
  // Asked for while the file is still on its way, so it must not settle before the file is kept.
  const settled = kept.tasks.settled();
  state.isAway = false;
  await clock.advance(3_000);
  await Promise.all([adding, settled]);
  expect([kept.state(), kept.all()?.length]).toEqual(['kept', 1]);
});

it('what finds no room on the disk is said to wait for it, and comes once there is some', async () => {
  const { kept, state, clock } = playedFiles();
  state.isFull = true;
  const adding = kept.add('one', new Blob(['1']));
  await clock.advance(0);
  expect(kept.state()).toBe('noRoom');
  state.isFull = false;
  // The wait is a whole minute here, against three seconds for a workspace that is away.
  await clock.advance(60_000);
  await adding;
  expect([kept.state(), kept.all()?.length]).toEqual(['kept', 1]);
});

it('a file that can no longer be read is given up, and nothing waits for it', async () => {
  const { kept, state } = playedFiles();
  state.isAway = true;
  const gone = new Blob(['1']);
  // Reading the content fails for good, so trying again is useless: `add` must reject, although
  // the workspace is away too.
  gone.stream = () => new ReadableStream({ start: stream => stream.error(new Error('gone')) });
  await expect(kept.add('one', gone)).rejects.toThrow('gone');
  await kept.tasks.settled();
  expect(kept.state()).toBe('kept');
});

it('files that come one by one are waited for as a whole', async () => {
  const { kept, clock } = playedFiles();
  async function addBoth() {
    for (const name of ['one', 'two']) {
      // The program looks at each of them first.
      await setImmediate();
      await kept.add(name, new Blob([name]));
    }
  }
  // `bring` names both files beforehand, so `settled` bridges the gaps between them instead of
  // ending before the second one.
  const added = kept.bring(['one', 'two'], addBoth);
  const settled = kept.tasks.settled().then(() => kept.all()?.length);
  await added;
  await clock.advance(0);
  expect(await settled).toBe(2);
});

it('a file that grows stands there once, as it was given last', async () => {
  const { kept } = playedFiles();
  // `begin` returns a function that writes to the same entry at each call, so the size goes from 1
  // to 3 and the list stays at one.
  const keep = kept.begin('one');
  await keep(new Blob(['1']));
  await keep(new Blob(['123']));
  expect(kept.all()?.map(({ name, size }) => [name, size])).toEqual([['one', 3]]);
  const [{ id } = { id: '' }] = kept.all() ?? [];
  expect(await (await kept.open(id))?.text()).toBe('123');
});

it('no name in the list is turned around by marks of direction', async () => {
  const { kept } = playedFiles();
  // U+202E turns what follows around, so this program would be shown as `invoiceexe.pdf`.
  await kept.add('invoice\u202efdp.exe', new Blob(['1']));
  expect(kept.all()?.map(({ name }) => name)).toEqual(['invoicefdp.exe']);
});
