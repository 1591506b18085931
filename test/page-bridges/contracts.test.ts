/*
 * Holds the bridges between page and main process to what they may pass on. A played door stands
 * for the main process: it gives a set answer, notes in `said` what the bridge sent, and `tell`
 * pushes a message to the page. The tests feed in values that are malformed, too long or too many,
 * and look at what comes out on the other side. Bridges check in both directions: a bad answer
 * becomes a fixed failure, a bad message is dropped, and a bad argument is replaced before it is
 * sent.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { createRadioBridge } from '../../src/page-bridges/families/radio.ts';
import {
  createDisplayMediaPickerBridge,
  createDisplayScaleBridge,
} from '../../src/page-bridges/families/windows.ts';
import { createLocalShellBridge } from '../../src/page-bridges/local-shell-bridge.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { playedDoor } from './played-door.ts';

/**
 * Every question through this bridge gets the same `answer`. The throw turns a missing bridge into
 * a clear failure and spares the tests the check for `null`.
 */
function localBridge(answer: unknown = null) {
  const door = playedDoor(() => answer);
  const bridge = createLocalShellBridge(LOCAL_ORIGIN, door.main);
  if (bridge === null) throw new Error('The page has no bridge of its own.');
  return { bridge, ...door };
}

// Another port, another scheme, and the text that an opaque origin is written as: the origin has
// to match exactly.
it.each([`${LOCAL_ORIGIN}:444`, LOCAL_ORIGIN.replace('https', 'http'), 'null'])(
  'gives a page of %s nothing that is for the workspace alone',
  origin => {
    expect(createLocalShellBridge(origin, playedDoor().main)).toBeNull();
  },
);

const SOURCE = { id: 'screen:1', name: '', thumbnailDataUrl: '' };
/**
 * Valid as it stands. The unknown field `later` is passed on with the rest, so a newer main
 * process may add to the request.
 */
const REQUEST = {
  requestId: 'one',
  sources: [SOURCE],
  audioRequested: false,
  systemAudioAvailable: false,
  purpose: 'screen_share',
  later: 'more',
};
// One bad source spoils the whole request, even next to a good one. System audio may be reported
// available only if audio was requested, hence the pair of cases with and without
// `audioRequested`.
it.each([
  [{}, true],
  [{ requestId: '' }, false],
  [{ requestId: 'x'.repeat(161) }, false],
  [{ sources: [] }, false],
  [{ sources: Array(501).fill(SOURCE) }, false],
  [{ sources: [SOURCE, { ...SOURCE, id: 'x'.repeat(513) }] }, false],
  [{ sources: [{ ...SOURCE, name: 'x'.repeat(2001) }] }, false],
  [{ systemAudioAvailable: true }, false],
  [{ systemAudioAvailable: true, audioRequested: true }, true],
  [{ purpose: 'recording' }, false],
])('asks a page which screen to share only as agreed: %j', (change, isHeard) => {
  const { main, tell } = playedDoor();
  const hear = vi.fn();
  createDisplayMediaPickerBridge(main).onRequest(hear);
  const request = { ...REQUEST, ...change };
  tell('display-media-picker:request', request);
  expect(hear.mock.calls).toEqual(isHeard ? [[request]] : []);
});

it('reads how large the page is drawn anew once that has changed', () => {
  const window = { devicePixelRatio: 1 };
  vi.stubGlobal('window', window);
  onTestFinished(() => void vi.unstubAllGlobals());
  let told: unknown = 1.25;
  const { main, said } = playedDoor(() => told);
  const { getZoomFactor } = createDisplayScaleBridge(main);
  // Two reads but one question: the factor is kept for as long as `devicePixelRatio` stays the
  // same.
  expect([getZoomFactor(), getZoomFactor(), said.length]).toEqual([1.25, 1.25, 1]);
  window.devicePixelRatio = 2;
  // As while the workspace locks.
  told = null;
  // An answer that is no number leaves the last known factor in use and is not kept, so the next
  // read asks again and gets 2.5.
  expect(getZoomFactor()).toBe(1.25);
  told = 2.5;
  expect(getZoomFactor()).toBe(2.5);
});

const STATION = { id: 's1', name: 'One', streamUrl: 'https://stream.example' };
const UNAVAILABLE = { ok: false, code: 'radio-unavailable' };
it.each([
  [
    { ok: false, code: 'network' },
    { ok: false, code: 'network' },
  ],
  [{ ok: false, code: 'of a later version' }, UNAVAILABLE],
  [{ ok: true, stations: 'none' }, UNAVAILABLE],
  [undefined, UNAVAILABLE],
])('reads the answer %j to a search for stations as %j', async (answer, result) => {
  const { main } = playedDoor(() => answer);
  expect(await createRadioBridge(main).searchStations({ name: 'one' })).toEqual(result);
});

it('gives a page at most a hundred stations, and never where they stream from', async () => {
  // Entries 7, 57 and 107 are `null`. The list is cut to 100 before the bad ones are dropped,
  // which leaves 100 - 2 = 98; the other way round it would be 100.
  const stations = Array.from({ length: 150 }, (_, at) => (at % 50 === 7 ? null : STATION));
  const { main } = playedDoor(() => ({ ok: true, stations }));
  const result = await createRadioBridge(main).searchStations();
  expect(result).toMatchObject({ ok: true, stations: Array(98).fill({ id: 's1', name: 'One' }) });
  // `toMatchObject` overlooks extra fields, so the missing stream address needs a check of its
  // own.
  expect(JSON.stringify(result)).not.toContain('stream');
});

it('tells a page what a station plays only for a true token', () => {
  const { main, tell } = playedDoor();
  const hear = vi.fn();
  createRadioBridge(main).onNowPlaying(hear);
  // 43 characters from the accepted set. Without its first one the token has 42 and is refused.
  const token = 'a_-'.padEnd(43, '9');
  for (const news of [{ token, title: 5 }, { token: token.slice(1), title: 'Song' }, null]) {
    tell('radio:now-playing', news);
  }
  // `null` is a proper title where 5 is not, and the extra field is taken off before the page
  // hears it.
  tell('radio:now-playing', { token, title: null, more: 1 });
  expect(hear.mock.calls).toEqual([[{ token, title: null }]]);
});

const FAILED = { ok: false, code: 'LOCAL_SHELL_FAILED' };
const BUSY = { ok: false, code: 'LOCAL_SHELL_BUSY' };

// No answer at all reads as not available. A known failure passes unchanged, but an added field or
// an unknown code turns it into the general one.
it.each([
  [undefined, { ok: false, code: 'LOCAL_SHELL_NOT_AVAILABLE' }],
  [BUSY, BUSY],
  [{ ...BUSY, detail: 1 }, FAILED],
  [{ ok: false, code: 'of a later version' }, FAILED],
  ['ok', FAILED],
])(
  'reads the answer %j the same way in every question of the workspace',
  async (answer, result) => {
    const { offers, lockWhenIdle, mailAfterSignIn } = localBridge(answer).bridge;
    for (const ask of [offers.read, lockWhenIdle.read, mailAfterSignIn.read]) {
      expect(await ask()).toEqual(result);
    }
  },
);

const YES = { offered: true };
const OFFERS = { mail: { microsoft: YES, google: YES }, files: { microsoft: YES, google: YES } };
/**
 * Swaps a single offer, so that each case differs from the valid set in one place.
 */
const google = (offer: object) => ({ ...OFFERS, files: { microsoft: YES, google: offer } });
it.each([
  [OFFERS, true],
  [google({ offered: false, reason: 'switched-off' }), true],
  [google({ offered: false, reason: 'unknown' }), false],
  [google({ offered: true, reason: 'switched-off' }), false],
  [{ ...OFFERS, mail: { ...OFFERS.mail, other: YES } }, false],
])('takes the offers %j only whole: %s', async (offers, isTaken) => {
  // A refusal has to name a known reason and an offer may name none; a single entry that breaks
  // this, or an unknown provider, fails the whole answer.
  const answer = { ok: true, offers };
  const read = await localBridge(answer).bridge.offers.read();
  expect(read).toEqual(isTaken ? answer : FAILED);
  // Frozen down to the innermost offer, so the page cannot change what it was given.
  expect(!read.ok || Object.isFrozen(read.offers.files.google)).toBe(true);
});

// The time must be among the choices or `null`, even when there are none. A repeated choice, nine
// of them, or 1441 minutes make the answer invalid.
it.each([
  [null, [], true],
  [10, [5, 10], true],
  [15, [5, 10], false],
  [5, [5, 10, 5], false],
  [null, [1, 2, 3, 4, 5, 6, 7, 8, 9], false],
  [null, [1441], false],
])('takes %j minutes out of %j: %s', async (minutes, choices, isTaken) => {
  const answer = { ok: true, minutes, choices };
  const read = await localBridge(answer).bridge.lockWhenIdle.read();
  expect(read).toEqual(isTaken ? answer : FAILED);
  expect(!read.ok || Object.isFrozen(read.choices)).toBe(true);
});

it.each([
  [null, true],
  [{ provider: 'google', shownAddress: 'da•••@example.org' }, true],
  [{ provider: 'google', shownAddress: 'dana@example.org' }, false],
  [{ provider: 'other', shownAddress: 'da•••@example.org' }, false],
])('takes the mailbox %j to offer: %s', async (offer, isTaken) => {
  const answer = { ok: true, offer };
  const read = await localBridge(answer).bridge.mailAfterSignIn.read();
  expect(read).toEqual(isTaken ? answer : FAILED);
});

it('lets nothing but null stand for a workspace that never locks by itself', async () => {
  const { bridge, said } = localBridge();
  // Anything but a number or `null` is sent as `refused`. Were `undefined` to arrive as `null`, a
  // slip in the page would switch the lock off. 2.5 passes here, as the bridge does not know which
  // times are offered.
  for (const minutes of [null, 2.5, 'never', undefined]) {
    await bridge.lockWhenIdle.choose(minutes as number | null);
  }
  expect(said.map(([, , minutes]) => minutes)).toEqual([null, 2.5, 'refused', 'refused']);
});

it('tells of a backup only what is one, and sends the partner only what was agreed', async () => {
  const { bridge, said, tell } = localBridge();
  const hear = vi.fn();
  bridge.backup.onProgress(hear);
  const step = { operation: 'restore', step: 'files' };
  // The first three are dropped. The last is valid apart from an extra field, which is removed, so
  // the page hears one message equal to `step`.
  for (const change of [{ step: 'Copying' }, { done: -1 }, { operation: 'move' }, { later: 1 }]) {
    tell('local-shell:backup-progress', { ...step, ...change });
  }
  expect(hear.mock.calls).toEqual([[step]]);

  // Forgets what the bridge has sent so far, so that just the two statement requests are compared.
  said.length = 0;
  const request = { audience: 'sagemoor', windowJkt: 'print', requestId: null };
  const { requestStatement } = bridge.hostedApplication;
  await requestStatement(Object.assign({ extra: 1 }, request));
  // A wrong type in one field makes the bridge send `null` for the whole request, not a request
  // with a gap.
  await requestStatement({ ...request, requestId: 7 } as never);
  expect(said.map(([, , sent]) => sent)).toEqual([request, null]);
});
