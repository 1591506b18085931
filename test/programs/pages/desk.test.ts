/*
 * Checks the windows of the desk: their order, their frames and what is remembered of them. Each
 * desk starts with the notes, and opening a room brings it to the top. Size is a function that the
 * desk asks again, so a test can shrink the desk between two calls. Storage carries the windows
 * over to a second desk, as after a reload.
 */
import { expect, it } from 'vitest';
import { openDesk } from '../../../programs/pages/app/desk/desk.ts';
import { memoryStorage } from '../../support/memory-storage.ts';

const size = () => ({ width: 1000, height: 700 });
/**
 * Names the rooms from the highest level to the lowest. toSorted makes a new array, so the list of
 * the desk keeps its own order.
 */
const fromTop = ({ windows }: ReturnType<typeof openDesk>) =>
  windows()
    .toSorted((a, b) => b.level - a.level)
    .map(({ room }) => room);

it('a room opens once, and all stand there after a reload', () => {
  const kept = memoryStorage();
  const desk = openDesk({ storage: kept, size });
  desk.open('files');
  desk.open('browser');
  desk.open('files');
  const order = ['files', 'browser', 'notes'];
  expect(fromTop(desk)).toEqual(order);
  expect(fromTop(openDesk({ storage: kept, size }))).toEqual(order);
  // An entry that has only a room, without the rest, is not taken over; the desk starts anew with
  // the notes.
  const older = memoryStorage({ desk: '[{"room":"files"}]' });
  expect(fromTop(openDesk({ storage: older, size }))).toEqual(['notes']);
});

it('the keys that go through the windows come to each of them, and back', () => {
  const desk = openDesk({ storage: memoryStorage(), size });
  desk.open('files');
  desk.open('radio');
  const seen = (isBackwards: boolean) =>
    [1, 2, 3].map(() => {
      desk.cycle(isBackwards);
      return fromTop(desk)[0];
    });
  // Forwards the lowest window comes up each time: from radio, files, notes to notes, files,
  // radio. Backwards the top one goes to the bottom, so three steps end where they began.
  expect(seen(false)).toEqual(['notes', 'files', 'radio']);
  expect(seen(true)).toEqual(['files', 'notes', 'radio']);
});

it('only what one that fills the desk leaves to be seen is there for the keyboard', () => {
  const desk = openDesk({ storage: memoryStorage(), size });
  desk.open('files');
  const covered = () =>
    desk
      .windows()
      .filter(desk.isCovered)
      .map(({ room }) => room);
  expect(covered()).toEqual(['notes']);
  // Filling only the left half uncovers the notes, which can then be reached by keyboard again.
  desk.fill(desk.front()?.id ?? '', 'left');
  expect(covered()).toEqual([]);
});

it('a room goes no further than to the edge, and keeps its place while the desk is smaller', () => {
  let now = size();
  const desk = openDesk({ storage: memoryStorage(), size: () => now });
  const movedTo = (left: number, top: number) => {
    desk.move(desk.front()?.id ?? '', { left, top, width: 600, height: 400 });
    return desk.front()?.frame;
  };
  // Left is held between 0 and 1000 - 600 = 400, and top goes no lower than 700 - 400 = 300.
  expect(movedTo(-590, 20)).toMatchObject({ left: 0, top: 20 });
  expect(movedTo(5000, 690)).toMatchObject({ left: 400, top: 300 });
  now = { width: 700, height: 500 };
  desk.open('notes');
  // The smaller desk does not rewrite the frame, so the room is back in its place when the desk
  // grows again.
  expect(desk.front()?.frame).toMatchObject({ left: 400, top: 300 });
});

it('beside a draft that leaves no room to remember them, rooms still open', () => {
  // Throws what a browser throws when storage is full. Opening a room must go on even though
  // nothing can be saved.
  const full = () => {
    throw new DOMException('full', 'QuotaExceededError');
  };
  const desk = openDesk({ storage: { ...memoryStorage(), setItem: full }, size });
  desk.open('files');
  expect(fromTop(desk)).toEqual(['files', 'notes']);
});

it('a room that is made smaller on a small desk is seen to be', () => {
  let now = size();
  const desk = openDesk({ storage: memoryStorage(), size: () => now });
  const { id = '' } = desk.front() ?? {};
  now = { width: 700, height: 500 };
  desk.fill(id, 'whole');
  expect(desk.front()?.frame).toMatchObject({ width: 700, height: 490 });
  desk.fill(id, null);
  // No longer filling, the room gets 70 percent of the small desk: 490 of 700 and 350 of 500. A
  // frame measured on the large desk might not look any smaller here.
  expect(desk.front()?.frame).toMatchObject({ width: 490, height: 350 });
});
