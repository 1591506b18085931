/*
 * Runs the station directory against a played internet, in which a discovery host lists mirrors
 * and the mirrors answer searches and lookups. A first call fetches the list and then asks a
 * mirror; later ones reuse the list and the stations already found. The tests change how a host
 * answers between calls, move a manual clock for waits and time limits, and count the requests in
 * played.asked to see what was really sent.
 */
import { expect, test, vi } from 'vitest';
import { writeJson } from '../../../../development/http.ts';
import { createRadioDirectory } from '../../../../src/main/radio/directory/radio-directory.ts';
import { RADIO_DIRECTORY } from '../../../../src/shared/build-values.ts';
import type { RadioQuery } from '../../../../src/shared/contracts/radio.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { internetForTest } from '../../../support/played-internet.ts';
import {
  type DirectoryManner,
  playStationDirectory,
  type StationRow,
  stationRow,
} from '../../../support/played-station-directory.ts';
import { radioPorts } from '../radio-ports.ts';

const KAN = stationRow({ name: 'Kan', url: 'https://kan.example.com/live' });
const GALATZ = stationRow({ name: 'Galatz', url: 'https://galatz.example.com/live' });
const SEGMENTS = stationRow({ name: 'Kan HLS', url: 'https://kan.example.com/m3u8', hls: 1 });
const never = new AbortController().signal;

async function directoryForTest(
  stations: readonly StationRow[] = [KAN, SEGMENTS, GALATZ],
  mirrors?: string[],
) {
  const internet = await internetForTest();
  const played = playStationDirectory(internet, stations, mirrors);
  const clock = manualClock();
  const directory = createRadioDirectory({
    ...radioPorts(internet),
    // The mirrors are asked in the order of their list.
    random: () => 0,
    clock,
  });
  return {
    internet,
    played,
    clock,
    directory,
    /** The names of what was found, or whose failure it was and why. */
    search: (query: RadioQuery = {}, signal = never) =>
      directory.searchStations(query, signal).then(
        stations => stations.map(({ name }) => name),
        error => `${error.reason}: ${error.detail}`,
      ),
  };
}

test('a search finds stations, of which a page gets no stream; to tune one asks nobody again', async () => {
  const { directory, played } = await directoryForTest();
  const found = await directory.searchStations({ name: 'kan' }, never);
  expect(found).toMatchObject([{ id: KAN.stationuuid, name: 'Kan', secure: true }]);
  expect(JSON.stringify(found)).not.toContain('kan.example.com');

  const station = { id: KAN.stationuuid, streamUrl: KAN.url, hls: false };
  expect(await directory.lookupStation(KAN.stationuuid, never)).toEqual({ kind: 'found', station });
  // One request was for the list of mirrors and one for the search. The lookup adds none, because
  // the search left the stream's address with the directory.
  expect(played.asked).toHaveLength(2);
});

// The two letters 'il' go out in capitals as a country code, while 'Israel' is asked for as the
// name of a country.
test.each<[RadioQuery, string]>([
  [{}, ''],
  [{ name: 'Kan & co', country: 'il', tag: 'jazz' }, 'name=Kan+%26+co&countrycode=IL&tag=jazz&'],
  [{ country: 'Israel' }, 'country=Israel&'],
])('a search for %j asks for "%s"', async (query, expected) => {
  const { search, played } = await directoryForTest();
  await search({ ...query, limit: 7 });
  // Request 0 fetched the list of mirrors, so the search is request 1.
  expect(played.asked[1]).toBe(
    `https://${played.mirrors[0]}/json/stations/search?${expected}hidebroken=true&is_https=true&order=clickcount&reverse=true&offset=0&limit=7`,
  );
});

test('however much a mirror sends, only so many rows are read and given', async () => {
  const { internet, played, search } = await directoryForTest();
  const sends = (rows: unknown[]) =>
    internet.answer(played.mirrors[0] ?? '', (_, response) => writeJson(response, 200, rows));
  // The same station 200 times over is not merged into one, so the lengths below are the limits
  // themselves: the 5 asked for, and 30 where none is given.
  sends(Array(200).fill(KAN));
  expect(await search({ limit: 5 })).toHaveLength(5);
  expect(await search()).toHaveLength(30);
  // KAN stands behind 200 rows that a search leaves out because they send in segments. It is not
  // found, so rows left out count towards those read.
  sends([...Array(200).fill(SEGMENTS), KAN]);
  expect(await search()).toEqual([]);
});

// The last number counts the requests sent once the list is known. After a mirror that fails or
// redirects the next one is asked, but no more than three in all, so in the third row the one that
// would answer is not reached. A name without an address costs no request. A mirror at a
// non-public address ends the search at once, though the next would answer.
test.each<[DirectoryManner[], string | string[], number]>([
  [['fails', 'redirects', 'answers', 'answers'], ['Kan'], 3],
  [['nameless', 'answers'], ['Kan'], 1],
  [['fails', 'fails', 'fails', 'answers'], 'directory-unavailable: directory status 500', 3],
  [['refused', 'answers'], 'directory-unavailable: host resolves to a non-public address', 0],
  [['nameless', 'nameless'], 'network: no address', 0],
])('mirrors of which each %j: %j', async (manners, expected, asked) => {
  const mirrors = manners.map((_, number) => `m${number}.${RADIO_DIRECTORY.domain}`);
  const { played, search } = await directoryForTest([KAN], mirrors);
  await search();
  const before = played.asked.length;
  for (const [number, manner] of manners.entries()) played.behave(manner, mirrors[number]);
  expect(await search()).toEqual(expected);
  expect(played.asked).toHaveLength(before + asked);
});

test('mirrors that have all failed are looked for anew, and still serve where no others are named', async () => {
  const [old, other] = ['old', 'other'].map(label => `${label}.${RADIO_DIRECTORY.domain}`) as [
    string,
    string,
  ];
  const mirrors = [old];
  const { played, search } = await directoryForTest([KAN], mirrors);
  played.behave('fails', old);
  expect(await search()).toBe('directory-unavailable: directory status 500');
  // The played list reads this same array, so when the directory fetches it anew it finds other in
  // place of old.
  mirrors[0] = other;
  played.behave('answers', other);
  expect(await search()).toEqual(['Kan']);

  // Now both the mirror and the list fail. The directory must hold on to the mirror it knows, or
  // the last search could not find Kan once that mirror answers again.
  played.behave('fails', other);
  played.behave('fails');
  await search();
  await search();
  played.behave('answers', other);
  expect(await search()).toEqual(['Kan']);
});

test('a mirror that says nothing gets the next one beside it, and may still answer first', async () => {
  const { internet, played, search, clock } = await directoryForTest([KAN]);
  await search();
  const [first = '', second = '', third = ''] = played.mirrors;
  const cut = vi.fn();
  // Holds the answers kept back by the first two mirrors, in the order in which they were asked,
  // so its length tells how many requests have arrived.
  const late: (() => void)[] = [];
  for (const host of [first, second]) {
    internet.answer(host, (_, response) => {
      late.push(() => writeJson(response, 200, []));
      response.on('close', () => cut(host));
    });
  }
  const answered = search();
  await expect.poll(() => late).toHaveLength(1);
  // The clock moves only after the request has arrived, or the 2000 might pass before the wait for
  // it has begun. Each 2000 without an answer brings in one more mirror, so the third is asked at
  // 4000 and its answer ends the other two requests.
  await clock.advance(2000);
  await expect.poll(() => late).toHaveLength(2);
  await clock.advance(2000);
  expect(await answered).toEqual(['Kan']);
  await expect.poll(() => cut.mock.calls.sort()).toEqual([[first], [second]]);

  played.behave('hangs', third);
  const slow = search();
  await expect.poll(() => late).toHaveLength(3);
  await clock.advance(2000);
  await expect.poll(() => late).toHaveLength(4);
  // Lets the mirror asked first in this search answer after the next one was asked. It has no
  // stations to give, and that counts as an answer, not as a failure.
  late[2]?.();
  expect(await slow).toEqual([]);
  expect(clock.waiting).toBe(0);
});

test('only names under the domain of the directory are taken for mirrors, each once', async () => {
  const { domain } = RADIO_DIRECTORY;
  // Refused are a foreign domain, a dot at the end, a label that is only a hyphen, the bare domain
  // and one without a dot before it. The two names added below become the same one when trimmed
  // and put in small letters, so there are two requests: one for the list and one to that mirror.
  const names = ['mirror.example.com', `nl1.${domain}.`, `-.${domain}`, domain, `x${domain}`];
  const { played, search } = await directoryForTest(
    [],
    [...names, ` DE1.${domain} `, `de1.${domain}`],
  );
  played.behave('fails', `de1.${domain}`);
  expect(await search()).toBe('directory-unavailable: directory status 500');
  expect(played.asked).toHaveLength(2);
});

test.each<[DirectoryManner, string, string, number]>([
  ['nameless', 'network', 'no address', 0],
  ['fails', 'directory-unavailable', 'directory status 500', 1],
  ['refused', 'directory-unavailable', 'host resolves to a non-public address', 0],
])(
  'a list of mirrors that %s is asked for again only after a while',
  async (manner, reason, detail, asked) => {
    const { played, search, clock } = await directoryForTest();
    played.behave(manner);
    expect(await search()).toBe(`${reason}: ${detail}`);
    played.behave('answers');
    // The pause lasts 30,000. One millisecond before its end the search still fails without a
    // request, and at its end the list is asked for again.
    await clock.advance(29_999);
    expect(await search()).toBe(`${reason}: directory discovery recently failed`);
    expect(played.asked).toHaveLength(asked);
    await clock.advance(1);
    expect(await search()).toEqual(['Kan', 'Galatz']);
  },
);

test('who stops waiting for the list of mirrors leaves it to the others', async () => {
  const { internet, played, search, directory } = await directoryForTest();
  let answer = () => {};
  const asked = vi.fn();
  internet.answer(RADIO_DIRECTORY.discoveryHost, (_, response) => {
    asked();
    answer = () => writeJson(response, 200, [{ name: played.mirrors[0] }]);
  });
  const gone = new AbortController();
  const left = search({}, gone.signal);
  // The expectation is attached before the abort, so the rejection has a handler when it comes. A
  // lookup rejects with the code 'aborted', while a cancelled search shows up as
  // 'directory-unavailable'.
  const looked = expect(
    directory.lookupStation(KAN.stationuuid, gone.signal),
  ).rejects.toMatchObject({ code: 'aborted' });
  const waiting = search();
  await expect.poll(() => asked).toHaveBeenCalled();
  gone.abort();
  expect(await left).toBe('directory-unavailable: cancelled');
  await looked;
  answer();
  expect(await waiting).toEqual(['Kan', 'Galatz']);
  // All three calls shared this one request, and it went on after two of them had left.
  expect(asked).toHaveBeenCalledOnce();
});

test('a search ends after its time, and with it what it asked of a mirror', async () => {
  const { internet, played, search, clock } = await directoryForTest();
  const asked = vi.fn();
  const cut = vi.fn();
  // Late, so that the mirror's own time lasts longer than the search's.
  internet.answer(RADIO_DIRECTORY.discoveryHost, async (_, response) => {
    await clock.advance(3000);
    writeJson(response, 200, [{ name: played.mirrors[0] }]);
  });
  internet.answer(played.mirrors[0] ?? '', (_, response) => {
    asked();
    response.on('close', cut);
  });
  const searched = search();
  await expect.poll(() => asked).toHaveBeenCalled();
  // With the 3000 spent on the list this makes 10,000 for the search, while the mirror has been
  // asked for only 7000 of them.
  await clock.advance(7000);
  expect(await searched).toBe('directory-unavailable: the directory did not answer in time');
  await expect.poll(() => cut).toHaveBeenCalled();
  expect(clock.waiting).toBe(0);
});

test('a station is looked up by its id, also one that the radio cannot play', async () => {
  const { directory, played } = await directoryForTest();
  const lookup = (id: string) => directory.lookupStation(id, never);
  expect(await lookup(SEGMENTS.stationuuid)).toMatchObject({
    kind: 'found',
    station: { hls: true },
  });
  expect(await lookup('00000000-0000-0000-0000-000000000000')).toEqual({ kind: 'unknown' });
  const before = played.asked.length;
  // The form of an id is checked before anything is sent, so text like this cannot become part of
  // a request's path.
  expect(await lookup('../servers')).toEqual({ kind: 'unknown' });
  expect(played.asked).toHaveLength(before);
  // This directory has not come across KAN before, so it has to ask. With all mirrors failing, the
  // lookup resolves to 'unreachable' instead of rejecting, and is not mistaken for an id that
  // nobody knows.
  for (const mirror of played.mirrors) played.behave('fails', mirror);
  expect(await lookup(KAN.stationuuid)).toEqual({ kind: 'unreachable' });
});

test('of very many stations the one not used for longest is forgotten', async () => {
  const station = (name: string) => stationRow({ name, url: KAN.url });
  const [first, second] = [station('a'), station('a')];
  const others = [...'bcdefghijk'].flatMap(name => Array.from(Array(100), () => station(name)));
  const { directory, played, search } = await directoryForTest([first, second, ...others]);
  // A station is known if looking it up sends no request. The lookup also counts as a use, so it
  // changes which station is forgotten next.
  const isKnown = async ({ stationuuid }: StationRow) => {
    const before = played.asked.length;
    await directory.lookupStation(stationuuid, never);
    return played.asked.length === before;
  };
  // Two stations named a and 100 for each letter from b to j make 902. Looking up the first leaves
  // the second as the one unused for longest, and 99 more named k bring the count to 1001, which
  // pushes it out.
  for (const name of 'abcdefghij') await search({ name, limit: 100 });
  expect(await isKnown(first)).toBe(true);
  await search({ name: 'k', limit: 99 });
  expect([await isKnown(first), await isKnown(second)]).toEqual([true, false]);
});

test('disposing ends the request for the list of mirrors', async () => {
  const { internet, search, directory } = await directoryForTest();
  const asked = vi.fn();
  const cut = vi.fn();
  internet.answer(RADIO_DIRECTORY.discoveryHost, (_, response) => {
    asked();
    response.on('close', cut);
  });
  const searched = search();
  await expect.poll(() => asked).toHaveBeenCalled();
  directory.dispose();
  expect(await searched).toBe('directory-unavailable: cancelled');
  await expect.poll(() => cut).toHaveBeenCalled();
});
