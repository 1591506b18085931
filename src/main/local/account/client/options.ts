import { given } from '../../../../shared/given.ts';
import { isPlainRecord, readRecord, type Shape } from '../../../../shared/strict-read.ts';

/** Options of a call, or null when they hold anything but these members. */
export function readOptions<Members extends Shape>(options: unknown, members: Members) {
  if (options === undefined) return readRecord({}, {}, members);
  if (!isPlainRecord(options)) return null;
  const stated = Object.values(Object.getOwnPropertyDescriptors(options));
  // A getter could answer otherwise at the next look.
  return stated.some(({ get }) => get) ? null : readRecord(given(options), {}, members);
}
