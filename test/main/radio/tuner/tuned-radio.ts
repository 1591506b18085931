import { onTestFinished } from 'vitest';
import {
  createRadioTuner,
  type RadioTunerPorts,
} from '../../../../src/main/radio/tuner/radio-tuner.ts';
import type { RadioNowPlaying } from '../../../../src/shared/contracts/radio.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { internetForTest } from '../../../support/played-internet.ts';
import { playStations } from '../../../support/played-stations.ts';
import { radioPorts } from '../radio-ports.ts';

/** A tuner on a played internet, for one test. A station's address stands in for its id. */
export async function radioForTest(changes: Partial<RadioTunerPorts> = {}) {
  const internet = await internetForTest();
  const stations = playStations(internet);
  const clock = manualClock();
  const blocked = new Set<string>();
  const nowPlaying: (readonly [owner: number, RadioNowPlaying])[] = [];
  const tuner = createRadioTuner({
    ...radioPorts(internet, url => (blocked.has(url) ? 'blocked' : 'allowed')),
    lookupStation: async id => ({ kind: 'found', station: { id, streamUrl: id, hls: false } }),
    emitNowPlaying: (...told) => nowPlaying.push(told),
    clock,
    ...changes,
  });
  onTestFinished(tuner.dispose);
  return {
    internet,
    stations,
    clock,
    /** Addresses that the site filter refuses from now on. */
    blocked,
    /** What which window was told. */
    nowPlaying,
    tuner,
    /** Answers what a page would play, or the code of the refusal. */
    async tune(url: string, owner = 1): Promise<string> {
      const tuned = await tuner.tune(url, owner);
      return tuned.ok ? tuned.streamUrl : tuned.code;
    },
    ask: (url: string) => tuner.handleStreamRequest({ method: 'GET', url }),
  };
}

/** Listens to the end, or to so many bytes, and then leaves. */
export async function listen(body: AsyncIterable<Uint8Array> | null, bytes = Infinity) {
  const heard: Uint8Array[] = [];
  let left = bytes;
  for await (const piece of body ?? []) {
    heard.push(piece.subarray(0, left));
    left -= piece.length;
    if (left <= 0) break;
  }
  return Buffer.concat(heard);
}
