import type { Bridge, PageCall, PageNews } from '../shared/contracts/page-bridge/page-call.ts';
import { isRecord } from '../shared/strict-read.ts';
import { eitherOf, type MainSide } from './main-side.ts';

/** The members for these rows, in their order. Those that are shaped have their place and no type yet. */
export function bridgeOf<Rows extends object>(rows: Rows, main: MainSide): Bridge<Rows, 'shaped'> {
  const members = Object.entries(rows).map(([name, row]) => [name, memberFor(row, main)]);
  return Object.fromEntries(members);
}

function memberFor(row: unknown, main: MainSide): unknown {
  if (!isRecord(row)) return row;
  if (!isRow(row)) return bridgeOf(row, main);
  const { channel } = row;
  if (row.way === 'event') {
    const heard = main.event(channel);
    return row.no === undefined ? heard : eitherOf(heard, main.event(row.no));
  }
  const say = main[row.way];
  const count = Number(row.takes);
  return (...values: unknown[]) => say(channel, ...values.slice(0, count));
}

function isRow(row: object): row is PageCall | PageNews {
  return 'channel' in row;
}
