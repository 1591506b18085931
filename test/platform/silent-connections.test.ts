/*
 * Fills a pool of connections with sockets that never connect and checks, on a manual clock, which
 * ones are closed to make room.
 */
import { Socket } from 'node:net';
import { expect, test } from 'vitest';
import { silentConnections } from '../../src/platform/network/silent-connections.ts';
import { manualClock } from '../support/manual-clock.ts';

test('of connections that are nearly all taken only silent ones make room, and no more than needed', async () => {
  const clock = manualClock();
  const { makeRoom } = silentConnections(clock);
  const open = new Set<Socket>();
  const connect = (says: () => number) => {
    // `bytesRead` is replaced by a getter: a talking client's count grows with the clock, a silent
    // one's stays 0.
    const client = Object.defineProperty(new Socket(), 'bytesRead', { get: says });
    client.on('error', () => {}).once('close', () => open.delete(client));
    makeRoom(open.add(client));
    return client;
  };
  const talking = Array.from({ length: 20 }, () => connect(() => clock.elapsed()));
  const silent = Array.from({ length: 12 }, () => connect(() => 0));
  await clock.advance(2900);
  expect(open.size).toBe(32);
  await clock.advance(5000);
  expect(open.size).toBe(29);
  expect(talking.some(client => client.destroyed)).toBe(false);
  // Three of 32 were closed and the last closed index is 2, so it was the three oldest silent
  // ones, 0 to 2.
  expect(silent.map(client => client.destroyed).lastIndexOf(true)).toBe(2);
});
