/*
 * Checks that undo and redo outlast the page and reach other windows. In the first test the files
 * alone connect one page to the next, and in the second the link between windows alone does, so
 * each way is proved without help from the other. `in` picks a text field's history by its name.
 */
import { expect, it } from 'vitest';
import { keptTyping } from '../../../programs/pages/app/typing/kept-typing.ts';
import { linkedWindows } from '../../support/linked-windows.ts';
import { allSettled, manualClock } from '../../support/manual-clock.ts';

const DAY_MS = 24 * 60 * 60_000;

it('takes back in the next page what was typed in the last, for some days', async () => {
  const clock = manualClock();
  const kept = new Map<string, Blob>();
  const files = {
    read: async (id: string) => kept.get(id) ?? null,
    write: async (id: string, content: Blob) => void kept.set(id, content),
  };
  const nextPage = async () => {
    // Messages to other windows go nowhere, so a page learns of earlier typing from `files` alone.
    const others = { postMessage() {}, onmessage: null };
    const typing = keptTyping({ files, others, clock });
    await allSettled();
    return typing;
  };
  const first = await nextPage();
  first.in('a').typed('', 'a long lesson', { isWhole: true });
  // The key was held too long.
  first.in('a').undo('a long lesson');
  first.in('b').typed('all of it', 'M');
  // By itself: the power may fail.
  await clock.advance(5_000);

  const second = await nextPage();
  // A window in which nobody typed knows nothing better.
  const other = await nextPage();
  expect(second.in('a').redo('')).toMatchObject({ inserted: 'a long lesson' });
  await second.keep();
  // This window keeps its state last. Its older knowledge must not overwrite the redo that
  // `second` has just kept.
  await other.keep();
  await clock.advance(2 * DAY_MS);
  const third = await nextPage();
  expect(third.in('a').undo('a long lesson')).toMatchObject({ removed: 'a long lesson' });
  expect(third.in('b').undo('M')).toMatchObject({ removed: 'M', inserted: 'all of it' });
  await third.keep();

  await clock.advance(4 * DAY_MS);
  // Two days were survived above; after four more the typing is gone.
  expect((await nextPage()).in('b').redo('all of it')).toBeNull();
});

it('takes back in one window what was typed in another', async () => {
  const files = { read: async () => null, write: async () => {} };
  const link = linkedWindows();
  const openWindow = () => keptTyping({ files, others: link(), clock: manualClock() });
  // Both windows open before anything is typed, so what `small` did can reach `main` by message
  // alone.
  const [main, small] = [openWindow(), openWindow()];
  await allSettled();
  main.in('a').typed('', 'an offer', { isWhole: true });
  await main.keep();
  small.in('a').typed('an offer', 'M');
  await small.keep();
  expect(main.in('a').undo('M')).toMatchObject({ removed: 'M', inserted: 'an offer' });
  expect(main.in('a').undo('an offer')).toMatchObject({ removed: 'an offer' });
});
