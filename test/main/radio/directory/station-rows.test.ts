/*
 * Checks how one row of the directory's answer becomes two objects: the station for pages, and the
 * tunable that holds the stream's address. ROW is a usable row with untidy text, and the later
 * tests replace a few of its fields at a time. Without something essential the result is null,
 * while a bad detail only empties its own field.
 */
import { expect, test } from 'vitest';
import { normalizeDirectoryStation } from '../../../../src/main/radio/directory/station-rows.ts';

const ID = '960e57c5-0601-11e8-ae97-52543be04c81';
/**
 * The resolved address is used and not the plain url. Tags are trimmed before they are compared,
 * but their case counts, so 'jazz' and 'Jazz' both stay.
 */
const ROW = {
  stationuuid: ` ${ID.toUpperCase()} `,
  name: ' Kan\u202e\n88 ',
  url: 'http://plain.example.com/',
  url_resolved: ' https://Kan.example.com/live ',
  countrycode: 'il ',
  country: 'Israel',
  tags: 'jazz,Jazz,jazz ,,\u200b',
  codec: 'MP3',
  bitrate: 128,
  homepage: 'http://kan.example.com',
  hls: 0,
  lastcheckok: 1,
};

test('a row becomes what pages get, and apart from it what plays the station', () => {
  expect(normalizeDirectoryStation(ROW)).toEqual({
    station: {
      id: ID,
      name: 'Kan 88',
      country: 'Israel',
      countryCode: 'IL',
      tags: ['jazz', 'Jazz'],
      codec: 'MP3',
      bitrateKbps: 128,
      homepage: 'http://kan.example.com/',
      secure: true,
    },
    tunable: { id: ID, streamUrl: 'https://kan.example.com/live', hls: false },
  });
});

// Where a resolved address is given it decides alone: if it is http, an https url beside it does
// not save the row. A name or password in the address, or too great a length, also rules it out.
test.each([
  null,
  [],
  { ...ROW, stationuuid: '960e57c5' },
  { ...ROW, stationuuid: 7 },
  { ...ROW, name: '\u200b \n' },
  { ...ROW, name: undefined },
  { ...ROW, url_resolved: 'http://kan.example.com/', url: 'https://kan.example.com/' },
  { ...ROW, url_resolved: '', url: 'http://kan.example.com/' },
  { ...ROW, url_resolved: 'https://me@kan.example.com/' },
  { ...ROW, url_resolved: `https://kan.example.com/${'a'.repeat(2048)}` },
])('a row without an id, a name or a safe stream is none: %j', row => {
  expect(normalizeDirectoryStation(row)).toBeNull();
});

// Numbers sent as text are not converted. Of eleven tags the first ten stay, and a name of 300
// letters is cut to 200.
test.each([
  [{ bitrate: 0 }, { bitrateKbps: null }],
  [{ bitrate: 64.5 }, { bitrateKbps: null }],
  [{ bitrate: 10_001 }, { bitrateKbps: null }],
  [{ bitrate: '128' }, { bitrateKbps: null }],
  [{ homepage: 'https://me@kan.example.com/' }, { homepage: null }],
  [{ homepage: 'javascript:alert(1)' }, { homepage: null }],
  [{ countrycode: 'ISR' }, { countryCode: '' }],
  [
    { country: 7, codec: {}, tags: ['jazz'] },
    { country: '', codec: '', tags: [] },
  ],
  [{ tags: 'a,b,c,d,e,f,g,h,i,j,k' }, { tags: [...'abcdefghij'] }],
  [{ name: 'a'.repeat(300) }, { name: 'a'.repeat(200) }],
])('of what a row tells wrongly or at length, %j, a page gets %j', (told, expected) => {
  expect(normalizeDirectoryStation({ ...ROW, ...told })?.station).toMatchObject(expected);
});

test.each([1, true, '1'])('%j marks a station that sends in segments', hls => {
  expect(normalizeDirectoryStation({ ...ROW, hls })?.tunable.hls).toBe(true);
});
