import { type Guard, listOf, record, whole } from '../../src/shared/strict-read.ts';

/** Where a long list changed: from `at` on, `gone` of its items gave way to those that came. */
interface ListChange<Item> {
  readonly at: number;
  readonly gone: number;
  readonly come: readonly Item[];
}

export const isListChange = <Item>(isItem: Guard<Item>): Guard<ListChange<Item>> =>
  record({ at: whole(0), gone: whole(0), come: listOf(isItem) });

/** For texts, and for lists whose unchanged items are the same objects. */
export function changeOf<List extends string | readonly unknown[]>(before: List, after: List) {
  const most = Math.min(before.length, after.length);
  let at = 0;
  while (at < most && before[at] === after[at]) at += 1;
  let alike = 0;
  while (alike < most - at && before.at(-1 - alike) === after.at(-1 - alike)) alike += 1;
  const come = after.slice(at, after.length - alike) as List;
  return { at, gone: before.length - at - alike, come };
}

export function changed<Item>(
  before: readonly Item[],
  { at, gone, come }: ListChange<Item>,
): readonly Item[] {
  return [...before.slice(0, at), ...come, ...before.slice(at + gone)];
}
