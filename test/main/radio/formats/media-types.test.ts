/*
 * Each row runs a raw content type through contentTypeEssence and hands the result, with an
 * address, to classifyStationResponse, so both steps are pinned together. An empty essence stands
 * for a missing or malformed type.
 */
import { expect, test } from 'vitest';
import {
  classifyStationResponse,
  contentTypeEssence,
} from '../../../../src/main/radio/formats/media-types.ts';

// With no type or application/octet-stream the path ending decides, in either case of letters.
// '/m3u8' has no dot and so no ending.
test.each([
  ['Audio/MPEG; charset=x', '/live', 'audio/mpeg', 'audio'],
  [' application/ogg ', '/live.m3u', 'application/ogg', 'audio'],
  ['audio/x-mpegurl', '/live', 'audio/x-mpegurl', 'playlist'],
  ['audio/x-scpls', '/live.mp3', 'audio/x-scpls', 'playlist'],
  ['application/octet-stream', '/a/LIVE.PLS', 'application/octet-stream', 'playlist'],
  ['application/octet-stream', '/live.mp3', 'application/octet-stream', 'unsupported'],
  [undefined, '/live.m3u8', '', 'playlist'],
  [undefined, '/m3u8', '', 'unsupported'],
  ['text/html', '/live.m3u', 'text/html', 'unsupported'],
  ['audio', '/live', '', 'unsupported'],
  ['audio/mpeg, audio/mpeg', '/live', '', 'unsupported'],
  [`audio/${'a'.repeat(128)}`, '/live', '', 'unsupported'],
])('%s at %s', (raw, path, essence, kind) => {
  expect(contentTypeEssence(raw)).toBe(essence);
  const url = new URL(path, 'https://radio.example.com/?list=.pls');
  expect(classifyStationResponse(essence, url)).toBe(kind);
});
