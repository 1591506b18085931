import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { writeEndlessly } from '../../../../development/http.ts';
import { serveStation } from '../../../../src/main/radio/tuner/served-station.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { radioForTest } from './tuned-radio.ts';

test('reads the station only as fast as the page plays, and hands on what it sent', async () => {
  let sent = 0;
  async function* music() {
    for (;;) {
      sent += 1;
      yield Buffer.alloc(10_000, sent);
    }
  }
  const response = { statusCode: 200, headers: {}, body: music() };
  const hop = { kind: 'response', response, abort() {} } as const;
  const { body } = serveStation(
    { hop, contentType: 'audio/mpeg', metaint: 0, chain: [] },
    { clock: systemClock, onMetadata() {}, onEnd() {} },
  );
  expect(sent).toBe(0);
  let heard = 0;
  for await (const piece of body) {
    heard += 1;
    expect([sent, piece[0]]).toEqual([heard, heard]);
    await new Promise(setImmediate);
    expect(sent).toBe(heard);
    if (heard === 5) break;
  }
});

test('holds next to nothing after an hour', async () => {
  setFlagsFromString('--expose-gc');
  const collect: () => void = runInNewContext('gc');
  const { internet, tune, ask } = await radioForTest();
  internet.answer('endless.example.com', (_, response) => {
    response.writeHead(200, { 'content-type': 'audio/mpeg', 'icy-metaint': 16_000 });
    writeEndlessly(response);
  });
  const { body } = await ask(await tune('https://endless.example.com/'));
  const held = () => {
    collect();
    const { arrayBuffers, heapUsed } = process.memoryUsage();
    return arrayBuffers + heapUsed;
  };
  const before = held();
  let left = HOUR_AT_320_KBIT;
  for await (const piece of body ?? []) {
    left -= piece.length;
    if (left > 0) continue;
    // The station still plays; what was collected is given back a little later.
    await expect.poll(held).toBeLessThan(before + HOUR_AT_320_KBIT / 50);
    break;
  }
  expect(left).toBeLessThanOrEqual(0);
});

const HOUR_AT_320_KBIT = 3600 * 40_000;
