import { expect, onTestFinished, test } from 'vitest';
import { createRadioRequest } from '../../../../src/main/radio/requests/radio-request.ts';
import {
  createRadioTuner,
  type RadioTunerPorts,
} from '../../../../src/main/radio/tuner/radio-tuner.ts';
import { DEFAULT_POLICY_SNAPSHOT } from '../../../../src/main/web-safety/filter-policy.ts';
import type { RadioNowPlaying } from '../../../../src/shared/contracts/radio.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { internetForTest } from '../../../support/played-internet.ts';
import { playStations, STATION_URLS, TONE } from '../../../support/played-stations.ts';

const PAGE = 1;

/** A tuner on a played internet; a station's address stands in for its id. */
async function radio(changes: Partial<RadioTunerPorts> = {}) {
  const internet = await internetForTest();
  const stations = playStations(internet);
  const clock = manualClock();
  const blocked = new Set<string>();
  const heard: (RadioNowPlaying & { readonly ownerId: number })[] = [];
  const evaluateUrl = (url: string) => (blocked.has(url) ? 'blocked' : 'allowed');
  const tuner = createRadioTuner({
    request: createRadioRequest({
      ...internet,
      siteFilter: {
        evaluateRadioUrl: evaluateUrl,
        getActiveFilterPolicySnapshot: () => DEFAULT_POLICY_SNAPSHOT,
      },
      userAgent: 'Kelvora/1.0',
    }),
    policy: { evaluateUrl, resolveHost: internet.network.addressesOf },
    lookupStation: async streamUrl => ({ kind: 'found', station: { streamUrl, hls: false } }),
    emitNowPlaying: (ownerId, event) => heard.push({ ownerId, ...event }),
    clock,
    ...changes,
  });
  onTestFinished(tuner.dispose);

  async function tune(url: string, owner = PAGE): Promise<string> {
    const tuned = await tuner.tune(url, owner);
    return tuned.ok ? tuned.streamUrl : Promise.reject(new Error(tuned.code));
  }
  const ask = (url: string) => tuner.handleStreamRequest({ method: 'GET', url });
  return { internet, stations, clock, blocked, heard, tuner, tune, ask };
}

async function listen(body: AsyncIterable<Uint8Array> | null, bytes = Number.POSITIVE_INFINITY) {
  const heard: Uint8Array[] = [];
  for await (const piece of body ?? []) {
    heard.push(piece);
    bytes -= piece.length;
    if (bytes <= 0) break;
  }
  return Buffer.concat(heard);
}

test.each(['plain', 'titled', 'm3u', 'pls', 'moved', 'stalls'] as const)(
  'plays a station that is %s',
  async name => {
    const { stations, tune, ask } = await radio();
    const { status, headers, body } = await ask(await tune(STATION_URLS[name]));
    expect([status, headers]).toEqual([
      200,
      {
        'Content-Type': 'audio/mpeg',
        'Cache-Control': 'no-store',
        'X-Content-Type-Options': 'nosniff',
      },
    ]);
    const heard = await listen(body, 3 * TONE.length);
    expect(heard.subarray(0, 3 * TONE.length)).toEqual(Buffer.concat([TONE, TONE, TONE]));
    await expect.poll(() => stations.listeners).toBe(0);
  },
);
