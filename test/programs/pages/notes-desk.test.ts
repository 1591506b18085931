import { beforeEach, describe, expect, test, vi } from 'vitest';
import { notesDesk } from '../../../programs/pages/app/notes-desk.ts';
import { type ManualClock, manualClock } from '../../support/manual-clock.ts';

const note = (id: string, text: string) => ({ id, text, changedAt: '' });

let clock: ManualClock;
let revision: number;
const keep = vi.fn<(id: string, text: string | null) => Promise<number>>();
let desk: ReturnType<typeof notesDesk>;
beforeEach(() => {
  clock = manualClock();
  revision = 0;
  keep.mockReset().mockImplementation(async () => {
    revision += 1;
    return revision;
  });
  desk = notesDesk({ keep, clock });
  desk.told(0, [note('a', 'one'), note('b', 'two')]);
});
const shown = () => desk.view().notes.map(({ text }) => text);

describe('the notes on the desk', () => {
  test('are kept once the person pauses, with their last text', async () => {
    desk.write('a', 'on');
    await clock.advance(399);
    desk.write('a', 'o');
    await clock.advance(399);
    expect([keep.mock.calls.length, desk.view().state]).toEqual([0, 'keeping']);
    await clock.advance(1);
    expect(keep.mock.calls).toEqual([['a', 'o']]);
    expect(desk.view().state).toBe('kept');
  });

  test('hold what was typed against every list told meanwhile', async () => {
    desk.write('a', 'mine');
    desk.told(0, [note('c', 'new'), note('b', 'changed'), note('a', 'one')]);
    expect(shown()).toEqual(['new', 'mine', 'changed']);
    desk.flush();
    await clock.advance(0);
    desk.told(0, [note('a', 'one')]);
    expect(shown()).toEqual(['new', 'mine', 'changed']);
    desk.told(1, [note('a', 'mine')]);
    expect(shown()).toEqual(['mine']);
  });

  test('are tried again until they are kept', async () => {
    keep.mockRejectedValueOnce(new Error('away'));
    desk.write('b', 'two!');
    await clock.advance(400);
    expect(desk.view().state).toBe('notKept');
    await clock.advance(2000);
    expect([keep.mock.calls.length, desk.view().state]).toEqual([2, 'kept']);
  });

  test('believe a backend that counts anew after a loss', async () => {
    desk.write('a', 'x');
    await clock.advance(400);
    desk.lost();
    expect(desk.view().state).toBe('connecting');
    desk.told(0, [note('a', 'y')]);
    expect(shown()).toEqual(['y']);
  });

  test('come back after a deletion while that is offered', async () => {
    desk.remove('a');
    await clock.advance(400);
    expect([shown(), desk.view().deleted?.id]).toEqual([['two'], 'a']);
    desk.restore();
    await clock.advance(400);
    expect(keep.mock.calls).toEqual([
      ['a', null],
      ['a', 'one'],
    ]);
    desk.remove('b');
    await clock.advance(8000);
    expect(desk.view().deleted).toBeNull();
  });
});
