import { expect, it } from 'vitest';
import { inPieces, joinPieces } from '../../src/platform/bridge/pieces.ts';

it('brings a large text over whole, whatever broke off before or comes late', () => {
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
