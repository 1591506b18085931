/*
 * Checks what `connectionLog` hands to its listener, and that neither a failing listener, a
 * missing one nor a null entry makes it throw.
 */
import { expect, it } from 'vitest';
import { connectionLog } from '../../../../src/main/local/connections/connection-log.ts';

// An unknown event drops the whole entry, an unknown provider only that member, and an unknown
// code becomes `other`. Numbers that are broken, negative or too large disappear, as 1.5, -1 and
// 1e12 + 1 do, while a count of 0 stays.
it.each<[object, object | null]>([
  [
    { event: 'renewal-succeeded', provider: 'google', ms: 412 },
    { event: 'renewal-succeeded', provider: 'google', ms: 412 },
  ],
  [
    { event: 'renewal-failed', provider: 'yahoo', code: 'invalid_grant', count: 0 },
    { event: 'renewal-failed', code: 'invalid_grant', count: 0 },
  ],
  [
    { event: 'connect-failed', code: 'noa@example.com', token: 'secret' },
    { event: 'connect-failed', code: 'other' },
  ],
  [
    { event: 'connect-failed', code: 42, ms: 1.5, count: -1 },
    { event: 'connect-failed', code: 'other' },
  ],
  [{ event: 'started', ms: 1e12 + 1 }, { event: 'started' }],
  [{ event: 'noa@example.com', code: 'write' }, null],
])('keeps of %o only known words and whole numbers', (told, kept) => {
  const events: object[] = [];
  connectionLog(event => events.push(event))(told as never);
  expect(events).toEqual(kept === null ? [] : [kept]);
});

it('never disturbs the step that logs', () => {
  const broken = connectionLog(() => {
    throw new Error('disk full');
  });
  expect(() => broken({ event: 'started' })).not.toThrow();
  expect(() => broken(null as never)).not.toThrow();
  expect(() => connectionLog()({ event: 'started' })).not.toThrow();
});
