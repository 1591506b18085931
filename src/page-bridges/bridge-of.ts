/*
 * Turns a tree of contract rows into the object a page calls, walking the rows and the ready-made
 * members side by side by name. A leaf ends up as a caller, a subscription, a constant taken over
 * as it is, or the ready-made member itself.
 */
import type {
  Bridge,
  PageCall,
  PageNews,
  Shaped,
} from '../shared/contracts/page-bridge/page-call.ts';
import { type Fields, fieldsOf, isRecord } from '../shared/strict-read.ts';
import { eitherOf, type MainSide } from './main-side.ts';

/** What a page finds for these rows, in their order. */
export function bridgeOf<Rows extends object>(
  rows: Rows,
  main: MainSide,
  shaped: Shaped<Rows>,
): Bridge<Rows> {
  return membersFor(rows, fieldsOf(shaped), main) as Bridge<Rows>;
}

function membersFor(rows: object, shaped: Fields, main: MainSide): object {
  return Object.fromEntries(
    Object.entries(rows).map(([name, row]) => [name, memberFor(row, shaped[name], main)]),
  );
}

function memberFor(row: unknown, shaped: unknown, main: MainSide): unknown {
  if (!isRecord(row)) return row;
  if (!isRow(row)) return membersFor(row, fieldsOf(shaped), main);
  if (row.takes === 'shaped') return shaped;
  if (row.way === 'event') {
    const heard = main.event(row);
    return row.no === undefined ? heard : eitherOf(heard, main.event({ ...row, channel: row.no }));
  }
  const say = main[row.way];
  // Values past the count are dropped: with takes 2, a call with (a, b, c) passes on a and b.
  // Without a count this is NaN, and slice(0, NaN) passes on none.
  const count = Number(row.takes);
  return (...values: unknown[]) => say(row, ...values.slice(0, count));
}

function isRow(row: object): row is PageCall | PageNews {
  return 'channel' in row;
}
