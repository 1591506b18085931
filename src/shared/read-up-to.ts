/** All of it; `refuse` ends the reading once it is more than that. */
export async function readUpTo(
  mostBytes: number,
  body: AsyncIterable<Uint8Array>,
  refuse: () => never,
): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  let length = 0;
  for await (const piece of body) {
    length += piece.length;
    if (length > mostBytes) refuse();
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
