/*
 * Feeds raw HTTP answers to a ResponseReader and compares what it reports with what was sent. The
 * helper announces one request, hands over the bytes in pieces, and closes the reader if no end
 * has been told by then. An end is either "reusable" or "over"; an empty string means that the
 * answer was never completed.
 */
import { expect, test } from 'vitest';
import { ResponseReader } from '../../../../src/main/local/front/response-reader.ts';

/** Reads the bytes in pieces of the given size and tells what came of them. */
function read(bytes: string, pieceSize: number, method = 'GET') {
  const reader = new ResponseReader();
  const told = { status: 0, reason: '', headers: [] as readonly string[], body: '', end: '' };
  reader.expect(
    {
      head: ({ status, reason, headers }) => Object.assign(told, { status, reason, headers }),
      data: piece => {
        told.body += piece.toString('latin1');
      },
      end: reusable => {
        told.end = reusable ? 'reusable' : 'over';
      },
    },
    method,
  );
  const all = Buffer.from(bytes, 'latin1');
  for (let at = 0; at < all.length; at += pieceSize) reader.read(all.subarray(at, at + pieceSize));
  // Closing completes an answer that has neither a length nor chunks, which then ends as "over".
  // One cut short gets no end at all, so the field stays empty.
  if (told.end === '') reader.close();
  return told;
}

const OK = 'HTTP/1.1 200 OK\r\n';
const CHUNKED = `${OK}Transfer-Encoding: chunked\r\n\r\n`;

// In the chunked case the size A is hexadecimal for ten, and neither the extension after the
// semicolon nor the trailer reaches the body. HEAD and 304 end with their head although a length
// of 300 is named, so waiting for those bytes would hang.
test.each<[what: string, bytes: string, body: string, end: string, method?: string]>([
  ['a length', `${OK}Content-Length: 3\r\n\r\nabc`, 'abc', 'reusable'],
  ['no body', `${OK}Content-Length: 0\r\n\r\n`, '', 'reusable'],
  [
    'chunks',
    `${CHUNKED}3;x=y\r\nabc\r\nA\r\n0123456789\r\n0\r\nTrailer: x\r\n\r\n`,
    'abc0123456789',
    'reusable',
  ],
  ['neither', `${OK}\r\nabc`, 'abc', 'over'],
  [
    'an interim answer',
    `HTTP/1.1 100 Continue\r\n\r\n${OK}Content-Length: 1\r\n\r\na`,
    'a',
    'reusable',
  ],
  ['HEAD', `${OK}Content-Length: 300\r\n\r\n`, '', 'reusable', 'HEAD'],
  ['204', 'HTTP/1.1 204 \r\n\r\n', '', 'reusable'],
  ['304 with a length', 'HTTP/1.1 304 Not Modified\r\nContent-Length: 300\r\n\r\n', '', 'reusable'],
  [
    'a connection that closes',
    `${OK}Connection: a, Close\r\nContent-Length: 1\r\n\r\na`,
    'a',
    'over',
  ],
  ['HTTP/1.0', 'HTTP/1.0 200 OK\r\nContent-Length: 1\r\n\r\na', 'a', 'over'],
  ['an answer cut short', `${OK}Content-Length: 3\r\n\r\nab`, 'ab', ''],
  ['chunks cut short', `${CHUNKED}3\r\nabc\r\n`, 'abc', ''],
])('reads %s, however it is cut in pieces', (_, bytes, body, end, method) => {
  // Pieces of one byte put a cut at every position, even between a carriage return and its line
  // feed; the full length makes no cut.
  for (const pieceSize of [1, 2, 7, bytes.length]) {
    expect(read(bytes, pieceSize, method)).toMatchObject({ body, end });
  }
});

test('keeps status, reason and headers as they came', () => {
  // "à" ends with the byte that a trim would take for a blank.
  const name = Buffer.from('voilà', 'utf8').toString('latin1');
  // Blanks and tabs around a value go, an empty value stays as an empty string, and names that
  // differ only in case remain separate pairs in their order.
  const head = `HTTP/1.1 404 Not ${name}\r\nX-A: \t${name}\t \r\nx-a:\r\nContent-Length: 0\r\n\r\n`;
  expect(read(head, 5)).toMatchObject({
    status: 404,
    reason: `Not ${name}`,
    headers: ['X-A', name, 'x-a', '', 'Content-Length', '0'],
  });
});

test.each([
  ['two lengths', `${OK}Content-Length: 1\r\nContent-Length: 1\r\n\r\na`],
  ['a length beside chunks', `${CHUNKED.slice(0, -2)}Content-Length: 1\r\n\r\na`],
  ['a signed length', `${OK}Content-Length: +1\r\n\r\na`],
  ['an unknown encoding', `${OK}Transfer-Encoding: gzip, chunked\r\n\r\n`],
  ['a chunk longer than its size', `${CHUNKED}1\r\nab\r\n0\r\n\r\n`],
  ['a chunk without a size', `${CHUNKED}\r\n\r\n`],
  ['a bare line feed', `${OK}A: b\nContent-Length: 0\r\n\r\n`],
  ['a folded header', `${OK}A: b\r\n c\r\n\r\n`],
  ['a header without a colon', `${OK}A\r\n\r\n`],
  ['a switch of protocols', 'HTTP/1.1 101 Switching Protocols\r\n\r\n'],
  ['another protocol', 'SSH-2.0-OpenSSH\r\n\r\n'],
  ['a head without an end', `${OK}A: ${'b'.repeat(300_000)}`],
])('refuses %s', (_, bytes) => {
  expect(() => read(bytes, bytes.length)).toThrow();
});

test('what follows an answer is not taken for the next one', () => {
  const answer = `${OK}Content-Length: 1\r\n\r\na`;
  // The answer is 39 bytes long. In pieces of 1000 the surplus arrives together with it, so the
  // body is kept but the connection is not reused. In pieces of 39 the extra byte comes after the
  // end, when no request is waiting, and reading it throws.
  expect(read(`${answer}${OK}`, 1000)).toMatchObject({ body: 'a', end: 'over' });
  expect(() => read(`${answer}b`, answer.length)).toThrow('An answer without a request.');
});
