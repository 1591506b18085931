/*
 * Feeds playlist texts to parseStationPlaylist and checks which addresses come back, in what
 * order, and whether hls is set. The helper joins lines with CRLF and resolves them against BASE,
 * so a relative entry lands under /lists/.
 */
import { expect, test } from 'vitest';
import { parseStationPlaylist } from '../../../../src/main/radio/formats/station-playlist.ts';

const BASE = new URL('https://radio.example.com/lists/a.pls');

function read(...lines: string[]) {
  const { entries, hls } = parseStationPlaylist(lines.join('\r\n'), BASE);
  return { entries: entries.map(String), hls };
}

test('tries the entries of a PLS text by their numbers', () => {
  const { entries } = read(
    '\ufeff[Playlist]',
    'NumberOfEntries=3',
    'FILE2 = https://b.example.com/',
    'Title2=https://title.example.com/',
    'File1=live?a=b',
    'File2=http://c.example.com/',
    'Length1=-1',
  );
  // File1 leads although it stands after a FILE2 line. Both entries numbered 2 stay, in the order
  // of the text.
  expect(entries).toEqual([
    'https://radio.example.com/lists/live?a=b',
    'https://b.example.com/',
    'http://c.example.com/',
  ]);
});

test('takes of an M3U text what can be asked for', () => {
  const fill = (length: number) => 'https://a.example.com/'.padEnd(length, 'a');
  const { entries, hls } = read(
    '#EXTM3U',
    '#EXTINF:-1,A station',
    '  /live  ',
    'https://person@a.example.com/',
    'https://:secret@a.example.com/',
    'ftp://a.example.com/',
    'javascript:alert(1)',
    'https://[a/',
    fill(2048),
    fill(2049),
    `/b${' '.repeat(8191)}`,
  );
  // An address of 2048 characters stays and one of 2049 goes. The '/b' line is dropped for its raw
  // length of 8193, although trimming would leave two characters.
  expect(entries).toEqual(['https://radio.example.com/live', fill(2048)]);
  expect(hls).toBe(false);
});

test.each([
  ['M3U', (number: number) => `/${number}`],
  ['PLS', (number: number) => `File${number}=/${number}`],
])('holds no more than 32 entries of %s', (_, line) => {
  // Numbers run from 40 down to 1, so '/8' is the 33rd line. PLS entries must be cut before they
  // are sorted, or '/8' would be kept.
  const { entries } = read(...Array.from({ length: 40 }, (_, index) => line(40 - index)));
  expect(entries).toHaveLength(32);
  expect(entries).not.toContain('https://radio.example.com/8');
});

test('knows a list of segments by any of its tags', () => {
  expect(read('#EXTM3U', 'a.ts', '#ext-x-endlist')).toEqual({
    entries: ['https://radio.example.com/lists/a.ts'],
    hls: true,
  });
});
