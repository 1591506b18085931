/*
 * Follows one session through two runs that share nothing but the written person in `kept`, and
 * through a lock. The first run is simply abandoned, as a kill would leave it.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { personKeeper } from '../../../programs/backend/account/person.ts';
import { openSessions } from '../../../programs/backend/account/sessions.ts';
import type { Fields } from '../../../src/shared/strict-read.ts';
import { manualClock } from '../../support/manual-clock.ts';

test('sessions that a killed run left unlock nothing until a page comes with one, and last until a lock', async () => {
  const clock = manualClock();
  let kept: Fields | null = {
    accountId: randomUUID(),
    issuer: 'https://account.test',
    deviceId: randomUUID(),
    language: 'en',
    createdAt: new Date(0).toISOString(),
    sessions: [],
  };
  async function start() {
    const person = await personKeeper({
      readPerson: async () => kept,
      async writePerson(given) {
        kept = given;
      },
    });
    return openSessions(person, new Uint8Array(32).fill(1), clock);
  }
  const session = await (await start()).open();
  const next = await start();
  expect(next.isOpen()).toBe(false);
  // `find` does more than look: presenting the token is what turns `isOpen` from false to true, so
  // the order of these checks matters.
  expect(next.find(session?.token ?? '')).not.toBeNull();
  expect(next.isOpen()).toBe(true);
  // 400 days later the session still holds; time alone does not end it.
  clock.setNow(clock.now() + 400 * 86_400_000);
  expect(next.isOpen()).toBe(true);
  expect(next.find(session?.token ?? '')).not.toBeNull();
  await next.endAll();
  expect(next.isOpen()).toBe(false);
});
