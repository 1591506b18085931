/*
 * Checks that the change worked out from two lists turns the first into the second, and how many
 * items it has to carry.
 */
import { expect, test } from 'vitest';
import { changed, changeOf } from '../../../programs/shared/list-changes.ts';

const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(name => ({ name }));

test.each([
  ['comes first', [a, b], [c, a, b], 1],
  ['goes from the middle', [a, b, c], [a, c], 0],
  ['stands twice', [a, a, b], [a, b], 0],
  ['comes beside its like', [a], [a, a], 1],
  ['gives way to another', [a, b, c], [a, d, c], 1],
  ['moves', [a, b, c], [c, a, b], 3],
  ['is as it was', [a, b], [a, b], 0],
  ['was the last', [a], [], 0],
])('one that %s leads to the same list with as little as that takes', (_, before, after, told) => {
  const change = changeOf(before, after);
  // Leaving costs nothing here, but the move expects all 3 items to come.
  expect(change.come).toHaveLength(told);
  expect(changed(before, change)).toEqual(after);
});
