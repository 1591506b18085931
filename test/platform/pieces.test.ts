/*
 * Checks two ways of carrying large content as texts: a long text cut into pieces and joined
 * again, and bytes sent as a parcel in slices. Both tests cut one message short and expect the
 * next to arrive whole.
 */
import { expect, it } from 'vitest';
import { mainBase64 } from '../../src/platform/bridge/messages.ts';
import { parcel, unpacker } from '../../src/platform/bridge/parcels.ts';
import { inPieces, joinPieces } from '../../src/platform/bridge/pieces.ts';

it('brings a large text over whole, whatever broke off before or comes late', () => {
  // The emoji's two UTF-16 units fall at 262143 and 262144, so a plain cut at 256 * 1024 would
  // halve it. A lone half would not survive the Buffer round trip below.
  const text = `${'a'.repeat(256 * 1024 - 1)}😀${'b'.repeat(256 * 1024)}`;
  const pieces = [...inPieces(text)];
  expect(pieces.map(piece => Buffer.from(piece).toString())).toEqual(pieces);
  const heard: string[] = [];
  const join = joinPieces(whole => heard.push(whole));
  for (const piece of [...pieces.slice(0, 2), ...pieces, ...pieces.slice(1), ...inPieces('next')]) {
    join(piece);
  }
  expect(heard).toEqual([text, 'next']);
});

it('takes up the next message whole when the bytes of one broke off', () => {
  const texts = (name: string, bytes: Uint8Array) => {
    const next = parcel(name, [bytes], mainBase64);
    // Once the parcel has no more to give, `next` answers null.
    return Array.from({ length: 4 }, next).filter(text => text !== null);
  };
  const film = texts('film', new Uint8Array(500_000).fill(1));
  const bytes = new Uint8Array(200_000).fill(2);
  const incoming = unpacker(mainBase64);
  const hear = (text: string) => incoming.takeSlice(text) || incoming.reader()(text.slice(5));
  for (const text of film.slice(0, 2)) hear(text);
  expect(texts('next', bytes).map(hear).at(-1)).toEqual([bytes]);
  // Its beginning was heard by the page that stood here before.
  expect(() => film.slice(1).map(hear)).toThrow('missing');
});
