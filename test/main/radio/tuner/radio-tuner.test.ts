import type { ServerResponse } from 'node:http';
import { expect, test } from 'vitest';
import type { RadioTuner, RadioTunerPorts } from '../../../../src/main/radio/tuner/radio-tuner.ts';
import { parseRadioStreamUrl } from '../../../../src/main/radio/tuner/stream-address.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { STATION_URLS, TONE } from '../../../support/played-stations.ts';
import { listen, radioForTest } from './tuned-radio.ts';

const { plain, titled, stalls, ends } = STATION_URLS;

test('a second request ends the first, and may reopen the station after a second', async () => {
  const { clock, stations, tune, ask } = await radioForTest();
  const url = await tune(plain);
  const first = await ask(url);
  await listen(first.body, 1);
  const again = await ask(url);
  expect([first.status, again.status, again.body]).toEqual([200, 503, null]);
  expect(await listen(first.body)).toHaveLength(0);
  await expect.poll(() => stations.listeners).toBe(0);

  await clock.advance(1000);
  const { status, body } = await ask(url);
  expect([status, await listen(body, TONE.length)]).toEqual([200, TONE]);
});

test('takes its own addresses alone, and only to read them', async () => {
  const { tuner, tune, ask } = await radioForTest();
  const url = await tune(plain);
  const odd = [`${url}/`, `${url}?`, url.toUpperCase(), url.slice(0, -1), plain];
  const answers = await Promise.all([
    ...odd.map(ask),
    tuner.handleStreamRequest({ method: 'POST', url }),
  ]);
  expect(answers.map(({ status }) => status)).toEqual(answers.map(() => 403));
  expect((await ask(url)).status).toBe(200);
});

test.each<[string, (tuner: RadioTuner, token: string) => void, number]>([
  ['its window stops it', (tuner, token) => tuner.stop(token, 1), 403],
  ['another window would stop it', (tuner, token) => tuner.stop(token, 2), 503],
  ['its window goes', tuner => tuner.releaseOwner(1), 403],
  ['another window goes', tuner => tuner.releaseOwner(2), 503],
  ['the radio ends', tuner => tuner.dispose(), 403],
])('a stream when %s', async (_, happens, next) => {
  const { stations, tuner, tune, ask } = await radioForTest();
  const url = await tune(plain);
  const { body } = await ask(url);
  happens(tuner, parseRadioStreamUrl(url) ?? '');
  expect(tuner.getStatus().activeStreams).toBe(next === 403 ? 0 : 1);
  expect((await ask(url)).status).toBe(next);
  expect(await listen(body)).toHaveLength(0);
  await expect.poll(() => stations.listeners).toBe(0);
});

test('a station that nobody asks for is let go after a minute, its token too', async () => {
  const { clock, stations, tuner, tune, ask } = await radioForTest();
  const url = await tune(plain);
  await clock.advance(59_999);
  expect([stations.listeners, tuner.getStatus().liveTokens]).toEqual([1, 1]);
  await clock.advance(1);
  expect((await ask(url)).status).toBe(403);
  await expect.poll(() => stations.listeners).toBe(0);
  expect(clock.waiting).toBe(0);
});

test('a window keeps its two newest stations', async () => {
  const { tuner, tune, ask } = await radioForTest();
  const oldest = await tune(plain);
  const { body } = await ask(oldest);
  const [second, third, other] = [await tune(plain), await tune(plain), await tune(plain, 2)];
  expect(await listen(body)).toHaveLength(0);
  expect((await ask(oldest)).status).toBe(403);
  expect([await ask(second), await ask(third)].map(({ status }) => status)).toEqual([200, 200]);

  // Two play, so the other window's waits for its turn, and holds no connection meanwhile.
  expect((await ask(other)).status).toBe(503);
  expect(tuner.getStatus()).toEqual({ liveTokens: 3, activeStreams: 2, tunesInFlight: 0 });
});

test('tells the window that tuned what its station plays, also after a new start', async () => {
  const { clock, nowPlaying, stations, tune, ask } = await radioForTest();
  const url = await tune(titled, 7);
  const token = parseRadioStreamUrl(url);
  await listen((await ask(url)).body, 5 * TONE.length);
  await clock.advance(1000);
  await listen((await ask(url)).body, 5 * TONE.length);
  await clock.advance(1000);
  expect(nowPlaying).toEqual([[7, { token, title: 'A Tone' }]]);
  stations.announce("It's Another");
  await listen((await ask(url)).body, 5 * TONE.length);
  await clock.advance(1000);
  expect(nowPlaying.slice(1)).toEqual([[7, { token, title: "It's Another" }]]);
});

test('a stream ends as its station does, and can be heard again', async () => {
  const { clock, stations, tuner, tune, ask } = await radioForTest();
  const ended = await tune(ends);
  expect(await listen((await ask(ended)).body)).toEqual(TONE);

  const silent = await tune(stalls);
  const unheard = expect(listen((await ask(silent)).body)).rejects.toThrow('stopped sending');
  await expect.poll(() => clock.waiting).toBe(2);
  await clock.advance(20_000);
  await unheard;

  const broken = await tune(plain, 2);
  const { body } = await ask(broken);
  stations.cut();
  await expect(listen(body)).rejects.toThrow();

  await expect.poll(() => stations.listeners).toBe(0);
  expect(tuner.getStatus()).toMatchObject({ liveTokens: 3, activeStreams: 0 });
  await clock.advance(1000);
  for (const url of [ended, silent, broken]) {
    const { status, body } = await ask(url);
    expect([status, await listen(body, TONE.length)]).toEqual([200, TONE]);
  }
});

test('a station that the site filter refuses from now on falls silent until it is allowed', async () => {
  const { blocked, clock, stations, tuner, tune, ask } = await radioForTest();
  const [playing, waiting, allowed] = [
    await tune(STATION_URLS.moved),
    await tune(plain),
    await tune(titled, 2),
  ];
  const { body } = await ask(playing);
  blocked.add(plain);
  tuner.revalidate();
  await expect(listen(body)).rejects.toMatchObject({ code: 'blocked-by-site-filter' });
  await expect.poll(() => stations.listeners).toBe(1);
  await clock.advance(1000);
  expect([await ask(playing), await ask(waiting)].map(({ status }) => status)).toEqual([403, 403]);
  expect((await ask(allowed)).status).toBe(200);
  blocked.clear();
  await clock.advance(1000);
  expect((await ask(waiting)).status).toBe(200);
});

/** A radio with a station that answers when the test says so. */
async function slowRadio(changes?: Partial<RadioTunerPorts>) {
  const radio = await radioForTest(changes);
  const requests: ServerResponse[] = [];
  radio.internet.answer('slow.example.com', (_, response) => requests.push(response));
  return {
    ...radio,
    slow: 'https://slow.example.com/',
    asked: (times: number) => expect.poll(() => requests.length).toBe(times),
    answer() {
      for (const response of requests.filter(({ headersSent }) => !headersSent)) {
        response.writeHead(200, { 'content-type': 'audio/mpeg' }).write(TONE);
      }
    },
    isLeftAlone: () => expect.poll(() => requests.every(({ destroyed }) => destroyed)).toBe(true),
  };
}
type SlowRadio = Awaited<ReturnType<typeof slowRadio>>;

test('two tunes run at a time, and a window gives up its own older one alone', async () => {
  const { slow, asked, answer, tuner, tune } = await slowRadio();
  const [older, other] = [tune(slow, 1), tune(slow, 2)];
  await asked(2);
  expect(await tune(slow, 3)).toBe('network');
  const newer = tune(slow, 1);
  expect(await older).toBe('network');
  await asked(3);
  answer();
  expect([await other, await newer].map(parseRadioStreamUrl)).not.toContain(null);
  expect(tuner.getStatus()).toMatchObject({ liveTokens: 2, tunesInFlight: 0 });
});

test.each<[string, string, (radio: SlowRadio) => unknown]>([
  ['its window goes', 'network', ({ tuner }) => tuner.releaseOwner(1)],
  ['the radio ends', 'network', ({ tuner }) => tuner.dispose()],
  ['too much time passes', 'network', ({ clock }) => clock.advance(8000)],
  [
    'the site filter refuses it',
    'blocked-by-site-filter',
    ({ blocked, slow, answer }) => {
      blocked.add(slow);
      answer();
    },
  ],
])('nothing is tuned when, while the station opens, %s', async (_, code, happens) => {
  const radio = await slowRadio();
  const tuning = radio.tune(radio.slow);
  await radio.asked(1);
  await happens(radio);
  expect(await tuning).toBe(code);
  expect(radio.tuner.getStatus()).toMatchObject({ liveTokens: 0, tunesInFlight: 0 });
  await radio.isLeftAlone();
});

test('a station that opens after the deadline is not minted, also when no timer said so', async () => {
  const clock = manualClock();
  let busyFor = 0;
  const late = { ...clock, elapsed: () => clock.elapsed() + busyFor };
  const { slow, asked, answer, tune, isLeftAlone } = await slowRadio({ clock: late });
  const tuning = tune(slow);
  await asked(1);
  busyFor = 15_000;
  answer();
  expect(await tuning).toBe('network');
  await isLeftAlone();
});

test.each<[string, (radio: SlowRadio, url: string) => unknown]>([
  ['its window stops it', ({ tuner }) => tuner.releaseOwner(1)],
  ['the page asks once more', ({ ask }, url) => ask(url)],
])('a station on its way back is let go when %s', async (_, happens) => {
  const radio = await slowRadio();
  const { slow, asked, answer, clock, tune, ask } = radio;
  const tuning = tune(slow);
  await asked(1);
  answer();
  const url = await tuning;
  await listen((await ask(url)).body, 1);
  await clock.advance(1000);
  const back = ask(url);
  await asked(2);
  await happens(radio, url);
  expect((await back).status).toBe(403);
  await radio.isLeftAlone();
});

test.each([
  ['that another station has', 'A'.repeat(43), 1],
  ['that is none', 'A', 0],
])('a token %s is not given out', async (_, token, live) => {
  const { stations, tuner, tune } = await radioForTest({ randomToken: () => token });
  await tune(plain, 1);
  expect(await tune(plain, 2)).toBe('network');
  expect(tuner.getStatus().liveTokens).toBe(live);
  await expect.poll(() => stations.listeners).toBe(live);
});

test.each<[string, Awaited<ReturnType<RadioTunerPorts['lookupStation']>>]>([
  ['station-unknown', { kind: 'unknown' }],
  ['network', { kind: 'unreachable' }],
  ['unsupported-format', { kind: 'found', station: { id: '', streamUrl: plain, hls: true } }],
])('%s: the directory answers %j', async (code, looked) => {
  const { internet, tune } = await radioForTest({ lookupStation: async () => looked });
  expect(await tune(plain)).toBe(code);
  expect(internet.reached).toEqual([]);
});
