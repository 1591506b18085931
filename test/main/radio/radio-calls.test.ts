/*
 * Drives registerRadioIpc from the side of the pages: requests travel over the radio channels to a
 * runtime made of mocks, so a test sees both the answer and what the radio was asked. The main
 * page and the panel have different page ids, which lets the tests show that searches, streams and
 * news are kept apart by owner. Later tests end a page's hold on the radio in several ways, and
 * check the answers given when there is no radio.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { RadioDirectoryFailure } from '../../../src/main/radio/directory/directory-requests.ts';
import { registerRadioIpc } from '../../../src/main/radio/radio-calls.ts';
import { RadioFailure } from '../../../src/main/radio/radio-failure.ts';
import type { RadioRuntime } from '../../../src/main/radio/radio-runtime.ts';
import type { EmitNowPlaying } from '../../../src/main/radio/tuner/radio-tuner.ts';
import { pageGround } from '../../support/page-ground.ts';
import { radioStation } from '../../support/radio-station.ts';

const STATION = radioStation({ id: '12345678-90ab-cdef-1234-567890abcdef', name: 'One' });
const FOUND = { ok: true, stations: [STATION] };
const TUNED = {
  ok: true,
  token: 'a_-'.padEnd(43, '9'),
  streamUrl: 'vimra-radio://stream/',
} as const;
const UNAVAILABLE = { ok: false, code: 'radio-unavailable' };

/** The workspace's page and one of its panels, before a radio that only notes what it is asked. */
async function radio(search: RadioRuntime['directory']['searchStations'] = async () => [STATION]) {
  const rig = await pageGround();
  const panel = rig.desktop.windows.create({ width: 300, height: 200 });
  const runtime = {
    directory: { searchStations: vi.fn(search) },
    tuner: { tune: vi.fn(async () => TUNED), stop: vi.fn(), releaseOwner: vi.fn() },
    dispose: vi.fn(),
  };
  // Does nothing until the setup callback below replaces it. The callback has to run during
  // registration, because the return statement copies the value that tell has at that moment.
  let tell: EmitNowPlaying = () => {};
  const module = registerRadioIpc(rig.ground, emitNowPlaying => {
    tell = emitNowPlaying;
    return runtime;
  });
  return { ...rig, panel, fromPanel: rig.host.from(panel.page), module, runtime, tell };
}

// A null query means a refusal. Text is trimmed before it is measured, so 100 letters between a
// space and a newline pass while 101 letters fail. A blank tag is left out, but a tab inside a
// tag, a null or an unknown key refuses the whole search.
it.each<[asked: unknown, query: object | null]>([
  [undefined, {}],
  [{ name: undefined, country: undefined, tag: undefined, limit: undefined }, {}],
  [
    { name: ` ${'a'.repeat(100)}\n`, tag: '  ', limit: 100 },
    { name: 'a'.repeat(100), limit: 100 },
  ],
  [{ name: 'a'.repeat(101) }, null],
  [{ country: 'a'.repeat(61) }, null],
  [{ tag: 'a\tb' }, null],
  [{ tag: null }, null],
  [{ limit: 0 }, null],
  [{ limit: 101 }, null],
  [{ limit: 2.5 }, null],
  [{ limit: ' ' }, null],
  [{ name: 'a', order: 'name' }, null],
  [['a'], null],
  ['a', null],
])('reads the search %j as %j', async (asked, query) => {
  const { page, runtime } = await radio();
  const answer = await page.request('radio:search-stations', asked);
  expect(answer).toEqual(query ? FOUND : { ok: false, code: 'invalid-query' });
  const { calls } = runtime.directory.searchStations.mock;
  // Compares the first argument alone, since a signal is passed as the second. A refused query
  // must leave this list empty, which shows that the directory was not asked.
  expect(calls.map(([read]) => read)).toEqual(query ? [query] : []);
});

// Only a RadioDirectoryFailure passes its code on. A RadioFailure that also says 'network' ends as
// 'directory-unavailable', like a plain Error, and the exact comparison below shows that no
// message text reaches the page.
it.each([
  [new RadioDirectoryFailure('network', 'network', ''), 'network'],
  [new RadioDirectoryFailure('directory-unavailable', 'network', ''), 'directory-unavailable'],
  [new RadioFailure('network', ''), 'directory-unavailable'],
  [new Error('full of secrets'), 'directory-unavailable'],
])('tells a page why its search failed: %s is %s', async (error, code) => {
  const { page } = await radio(() => Promise.reject(error));
  expect(await page.request('radio:search-stations')).toEqual({ ok: false, code });
});

it('lets a newer search of the same page win, and leaves those of others alone', async () => {
  const waiting: (() => void)[] = [];
  const { page, fromPanel } = await radio(
    (_, signal) =>
      new Promise((resolve, reject) => {
        // Rejects as a cancelled request would. The page must still get an empty success and not a
        // failure.
        signal.addEventListener('abort', () => reject(new RadioFailure('aborted', 'cancelled')));
        waiting.push(() => resolve([STATION]));
      }),
  );
  // The first and third searches come from the same page, so the third aborts the first. The
  // second belongs to the panel and has to survive.
  const searches = [page, fromPanel, page].map(from => from.request('radio:search-stations'));
  // No search has been resolved yet, so this answer can come only from the abort.
  expect(await searches[0]).toEqual({ ok: true, stations: [] });
  // This also calls resolve for the first search, which has no effect because that promise is
  // already rejected.
  for (const find of waiting) find();
  expect(await Promise.all(searches.slice(1))).toEqual([FOUND, FOUND]);
});

it('tunes and stops for the page that asks, and tells it alone what plays', async () => {
  const { page, main, fromPanel, panel, host, runtime, tell, told } = await radio();
  // None of these is an id, and the list of tune calls further down shows that none of them
  // reached the tuner.
  for (const station of [5, 'one', '']) {
    const refusal = { ok: false, code: 'station-unknown' };
    expect(await page.request('radio:tune', station)).toEqual(refusal);
  }
  // Spaces and capitals are evened out before the tuner is called, which receives the plain
  // STATION.id.
  expect(await page.request('radio:tune', ` ${STATION.id.toUpperCase()} `)).toEqual(TUNED);
  expect(await fromPanel.request('radio:tune', STATION.id)).toEqual(TUNED);
  expect(runtime.tuner.tune.mock.calls).toEqual([
    [STATION.id, main.page.id],
    [STATION.id, panel.page.id],
  ]);

  const news = { token: TUNED.token, title: 'Song' };
  tell(main.page.id, news);
  await expect.poll(() => told()).toEqual([{ channel: 'radio:now-playing', values: [news] }]);
  // The panel is tuned to the same station, yet news goes by page id and not by station.
  expect(host.sentTo(panel.page)).toEqual([]);

  // 'short' does not have the form of a token, so this call is dropped without an error. Only the
  // panel's stop arrives, together with the page id that marks its owner.
  await page.request('radio:stop', 'short');
  await fromPanel.request('radio:stop', TUNED.token);
  expect(runtime.tuner.stop.mock.calls).toEqual([[TUNED.token, panel.page.id]]);
});

type Rig = Awaited<ReturnType<typeof radio>>;

// Each of these endings has to release the owner by itself, without a stop request from the page.
it.each<[how: string, end: (rig: Rig) => unknown]>([
  ['loads anew', ({ panel }) => panel.page.load('https://workspace.test/')],
  ['is lost', ({ panel }) => panel.page.endProcess()],
  ['is closed', ({ panel }) => panel.destroy()],
  ['is locked away', ({ module }) => module.forget?.()],
])('ends the streams of a page that %s, once', async (_, end) => {
  const rig = await radio();
  await rig.fromPanel.request('radio:tune', STATION.id);
  await end(rig);
  const { releaseOwner } = rig.runtime.tuner;
  await expect.poll(() => releaseOwner.mock.calls).toEqual([[rig.panel.page.id]]);
  // A further end of the page and late news for it must neither release the owner a second time
  // nor throw.
  rig.panel.destroy();
  rig.tell(rig.panel.page.id, { token: TUNED.token, title: 'Song' });
  expect(releaseOwner).toHaveBeenCalledTimes(1);
});

it.each<[who: string, ask: () => Promise<Pick<Rig, 'page'>>]>([
  [
    'a frame inside the page',
    async () => {
      // The radio works here, but the request comes from a frame below the top one and is answered
      // as if there were none.
      const { host, main } = await radio();
      return { page: host.from(main.page, { top: false }) };
    },
  ],
  [
    'a page after the end of the radio',
    async () => {
      const { page, module, runtime } = await radio();
      // The channels have to keep answering after this, so that a page still open gets a proper
      // refusal.
      module.dispose?.();
      expect(runtime.dispose).toHaveBeenCalledOnce();
      return { page };
    },
  ],
  [
    'a page whose radio could not be built',
    async () => {
      // Keeps the warning off the console and records it. The check below expects the class name
      // of the error and not its message.
      const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
      onTestFinished(() => warn.mockRestore());
      const rig = await pageGround();
      registerRadioIpc(rig.ground, () => {
        // The error must stay inside registerRadioIpc, which still has to set up the channels that
        // answer the requests below.
        throw new TypeError('full of secrets');
      });
      expect(warn.mock.calls).toEqual([
        ['[radio] tuner setup failed; radio stays unavailable: TypeError'],
      ]);
      return rig;
    },
  ],
])('answers %s that there is no radio', async (_, ask) => {
  const { page } = await ask();
  expect(await page.request('radio:is-available')).toEqual({
    available: false,
    reason: 'disabled',
  });
  expect(await page.request('radio:search-stations')).toEqual(UNAVAILABLE);
  expect(await page.request('radio:tune', STATION.id)).toEqual(UNAVAILABLE);
  // A stop has no failure to report, so it resolves to nothing even without a radio.
  expect(await page.request('radio:stop', TUNED.token)).toBeUndefined();
});
