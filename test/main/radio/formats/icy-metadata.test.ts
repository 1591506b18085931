/*
 * Checks the reading of the icy-metaint value and the parting of a stream into sound and text. The
 * stripper returns the sound from each push and hands a text block to its callback once it is
 * full, keeping its place from one chunk to the next.
 */
import { expect, test } from 'vitest';
import {
  type IcyMetaint,
  icyMetadataStripper,
  parseIcyMetaint,
} from '../../../../src/main/radio/formats/icy-metadata.ts';

test.each<[string | undefined, IcyMetaint]>([
  [undefined, { kind: 'absent' }],
  [' 8192 ', { kind: 'interval', bytes: 8192 }],
  ['1024', { kind: 'interval', bytes: 1024 }],
  ['1048576', { kind: 'interval', bytes: 1048576 }],
  ...['', '0', '1023', '1048577', '8192a', '0x2000', '8192.0', '00008192'].map(
    (text): [string, IcyMetaint] => [text, { kind: 'invalid' }],
  ),
])('reads the interval %j', (raw, expected) => {
  expect(parseIcyMetaint(raw)).toEqual(expected);
});

const METAINT = 16;
const sound = (from: number, length = METAINT) =>
  Uint8Array.from({ length }, (_, index) => from + index);
const block = (units: number) => Uint8Array.from({ length: units * 16 }, (_, index) => 255 - index);
/**
 * After 16 bytes of sound comes one byte that counts the text in units of 16: 2 means 32 bytes, 15
 * means 240, and 0 means no text and no call. The stream ends five bytes into an interval, and
 * these must come out too.
 */
const STREAM = Buffer.concat(
  [
    ...[sound(1), [2], block(2)],
    ...[sound(21), [0]],
    ...[sound(41), [15], block(15)],
    sound(61, 5),
  ].map(part => Uint8Array.from(part)),
);

test('finds the same sound and text wherever the chunks begin and end', () => {
  for (let size = 1; size <= STREAM.length; size += 1) {
    const blocks: Uint8Array[] = [];
    const stripper = icyMetadataStripper(METAINT, full => blocks.push(full));
    const heard: Uint8Array[] = [];
    for (let at = 0; at < STREAM.length; at += size) {
      const chunk = STREAM.subarray(at, at + size);
      const audio = stripper.push(chunk);
      // The sound comes out as views of the chunk's own memory, not as copies.
      expect(audio.every(({ buffer }) => buffer === STREAM.buffer)).toBe(true);
      heard.push(...audio);
    }
    expect([...Buffer.concat(heard)]).toEqual([
      ...sound(1),
      ...sound(21),
      ...sound(41),
      ...sound(61, 5),
    ]);
    expect(blocks).toEqual([block(2), block(15)]);
  }
});

// The stripper refuses when it is made, before any push. Its lower limit is not that of the
// header, where 1023 is already too small: it takes 16 above.
test.each([0, -1, 1.5, Number.NaN, 1048577])('refuses the interval %d', metaint => {
  expect(() => icyMetadataStripper(metaint, () => {})).toThrow(
    new RangeError(`icy-metaint out of range: ${metaint}`),
  );
});
