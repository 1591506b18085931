/*
 * Checks that a stream joined midway is passed on from its first whole frame, and that nothing is
 * lost of one without such frames. What fromFirstFrame returns keeps the state of one stream, so
 * each run makes its own.
 */
import { expect, test } from 'vitest';
import { fromFirstFrame } from '../../../../src/main/radio/formats/first-frame.ts';
import { TONE } from '../../../support/played-stations.ts';

/** Frames of AAC, each longer than the one before it, with what could be taken for a head. */
const AAC = Buffer.concat(
  Array.from({ length: 30 }, (_, count) => {
    // The filling of 0xff looks like the start of a head throughout. The real head gives the
    // frame's length: 300 is 37 in the fifth byte and 4 in the top three bits of the sixth.
    const frame = Buffer.alloc(300 + count, 0xff);
    frame.set([0xff, 0xf1, 0x50, 0x80, frame.length >>> 3, ((frame.length & 7) << 5) | 0x1f, 0xfc]);
    return frame;
  }),
);

test.each([
  ['audio/mpeg', TONE, [0, 208, 417]],
  ['audio/aacp', AAC, [0, 300, 601]],
])('a stream of %s begins with a whole frame, wherever it is joined', (type, music, frames) => {
  for (const size of [100, 1400, music.length]) {
    for (let from = 0; from <= 400; from += 7) {
      const begin = fromFirstFrame(type);
      const heard: Uint8Array[] = [];
      for (let at = from; at < music.length; at += size) {
        heard.push(...begin([music.subarray(at, at + size)]));
      }
      // Joined at 301, AAC begins at 601. The last offset in each list lies above 400, the
      // furthest start, so a frame is found.
      const start = frames.find(frame => frame >= from);
      expect(Buffer.concat(heard)).toEqual(Buffer.from(music.subarray(start)));
    }
  }
});

test('a stream without such frames passes as it is, and at once when it says so', () => {
  const other = Buffer.alloc(20_000, 'OggS');
  const pieces = [other.subarray(0, 5000), other.subarray(5000)];
  expect(pieces.map(piece => fromFirstFrame('audio/ogg')([piece]))).toEqual(
    pieces.map(piece => [piece]),
  );
  const begin = fromFirstFrame('audio/mpeg');
  expect(Buffer.concat(pieces.flatMap(piece => begin([piece])))).toEqual(other);
});
