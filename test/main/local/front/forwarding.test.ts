/*
 * Checks how the local front passes requests from a page to the program behind it and brings the
 * answers back, over real sockets. `frontRig` gives a front with its programs, and the tests write
 * raw HTTP so that they control each byte and its moment. Three things are watched throughout:
 * that messages on a reused connection keep their bounds, that a slow side holds the other back,
 * and that broken or refused traffic ends in the right status or a cut connection.
 * `front.counters()` shows which failures were counted.
 */
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { frontRig, requestHead, textOf } from './front-rig.ts';

const MEBIBYTE = 1024 * 1024;

// Bodies on methods that seldom have one, and a `content-length` that the `connection` header
// names as meant for one hop. Dropping the length without framing the body anew would let 'abc' be
// read as the start of another request.
test.each([
  [
    'DELETE in chunks',
    'DELETE',
    { 'transfer-encoding': 'chunked' },
    '3\r\nabc\r\n2\r\nde\r\n0\r\n\r\n',
    'abcde',
  ],
  [
    'OPTIONS in chunks',
    'OPTIONS',
    { 'transfer-encoding': 'chunked' },
    '3\r\nabc\r\n0\r\n\r\n',
    'abc',
  ],
  ['GET in chunks', 'GET', { 'transfer-encoding': 'chunked' }, '3\r\nabc\r\n0\r\n\r\n', 'abc'],
  ['DELETE with a length', 'DELETE', { 'content-length': '3' }, 'abc', 'abc'],
  [
    'a length for one hop only',
    'POST',
    { 'content-length': '3', connection: 'content-length' },
    'abc',
    'abc',
  ],
  ['no chunk at all', 'POST', { 'transfer-encoding': 'chunked' }, '0\r\n\r\n', ''],
])(
  'the body of %s reaches the program whole and leaves the next request alone',
  async (_, method, headers, sent, body) => {
    const { connect, pages } = await frontRig();
    const socket = await connect();
    socket.write(requestHead(`${method} /first HTTP/1.1`, { connection: null, ...headers }) + sent);
    await once(socket, 'data');
    socket.write(requestHead('GET /next HTTP/1.1'));
    expect(await textOf(socket)).toContain('200 OK');
    expect(pages.seen).toEqual([`${method} /first ${body}`.trim(), 'GET /next']);
    // One connection served both requests, so a leftover byte of the first body would have spoilt
    // the second.
    expect(new Set(pages.requests.map(request => request.socket)).size).toBe(1);
  },
);

test('each program gets its own requests and its own hop secret', async () => {
  const { exchange, pages, backend } = await frontRig();
  expect(await exchange(requestHead('GET /ws/x?y HTTP/1.1'))).toContain('backend');
  // '/wsx' only begins like '/ws' and belongs to the pages.
  expect(await exchange(requestHead('GET /wsx HTTP/1.1'))).toContain('pages');
  const hops = [backend, pages].map(({ requests }) => requests[0]?.headers['x-kelvora-local-hop']);
  // The backend's secret is 32 bytes of 2 and that of the pages 32 bytes of 1, so neither program
  // sees the other's.
  expect(hops).toEqual([1, 2].map(fill => Buffer.alloc(32, 3 - fill).toString('base64url')));
});

test("the main side answers in a program's place, behind the same gate and the same lock", async () => {
  const { connect, front, exchange } = await frontRig();
  const ask = requestHead('GET /radio-stream/x HTTP/1.1');
  // Until an answer is set, the path counts as unavailable.
  expect(await exchange(ask)).toContain('503 Service Unavailable');
  front.setAnswer('radio', ({ url }, response) => response.write(`begins ${url}`));
  const stranger = requestHead('GET /radio-stream/x HTTP/1.1', { 'x-kelvora-local-secret': 'x' });
  expect(await exchange(stranger)).toContain('403 Forbidden');

  const socket = await connect();
  socket.write(ask);
  expect(String(await once(socket, 'data'))).toContain('begins /radio-stream/x');
  front.setLocked(true);
  // Finishes only when the connection ends, so locking has to cut a stream that is already open.
  await textOf(socket);
  expect(await exchange(ask)).toContain('403 Forbidden');
});

test('a page that asks for leave to send its body gets it once it is admitted', async () => {
  const { connect } = await frontRig();
  const socket = await connect();
  socket.write(requestHead('POST / HTTP/1.1', { expect: '100-continue', 'content-length': '3' }));
  const [first] = await once(socket, 'data');
  // The interim answer comes alone, while the three bytes of the body are still unsent.
  expect(String(first)).toBe('HTTP/1.1 100 Continue\r\n\r\n');
  socket.write('abc');
  expect(await textOf(socket)).toContain('pages');
});

test('a page hears of a stream as it opens, before its first words', async () => {
  // Sends the head without a body. A front that waited for the first bytes would leave the page
  // without word.
  const { connect } = await frontRig({ answer: (_, response) => response.flushHeaders() });
  const socket = await connect();
  socket.write(requestHead());
  expect(String(await once(socket, 'data'))).toMatch(/^HTTP\/1\.1 200 /);
});

test('a slow page holds a large answer back, and the next request is not held up by it', async () => {
  const large = Buffer.alloc(24 * MEBIBYTE, 'x');
  const { connect, pages } = await frontRig({
    answer: (_, response) => void response.end(large),
    // The same connection must still be there, however long the slow page takes.
    upstreamIdleMs: 60_000,
  });
  const [slow, next] = [await connect(), await connect()];
  slow.pause();
  slow.write(requestHead('GET / HTTP/1.1', { connection: null }));
  await once(pages.server, 'request');
  await new Promise(resolve => setTimeout(resolve, 300));
  const [request] = pages.requests;
  // More than half of the answer still waits in the program's own socket, so the front did not
  // gather it all in memory for the paused page.
  expect(request?.socket.writableLength).toBeGreaterThan(12 * MEBIBYTE);

  const received = async (socket: typeof slow) => {
    let size = 0;
    for await (const bytes of socket) {
      size += bytes.length;
      // The connection stays open and gives no end, so the bytes are counted. The head is counted
      // too, which takes the sum past the length of the body.
      if (size > large.length) break;
    }
  };
  await received(slow);
  next.write(requestHead());
  await received(next);
  expect(pages.requests[1]?.socket).toBe(request?.socket);
});

test('a slow program holds a large upload back', async () => {
  const { connect, pages } = await frontRig({ answer: () => {} });
  const socket = await connect();
  const size = 24 * MEBIBYTE;
  socket.write(requestHead('POST / HTTP/1.1', { 'content-length': `${size}` }));
  socket.write(Buffer.alloc(size));
  await once(pages.server, 'request');
  await new Promise(resolve => setTimeout(resolve, 300));
  // Node counts a written buffer until the whole of it is handed on, so the full size stands here
  // as long as part of it is held back.
  expect(socket.writableLength).toBe(size);
  let received = 0;
  for await (const bytes of pages.requests[0] ?? []) received += bytes.length;
  expect(received).toBe(size);
});

test('an answer that comes before the whole request spoils neither connection', async () => {
  const { connect, pages } = await frontRig({
    answer: (_, response) => void setTimeout(() => response.writeHead(413).end('too large'), 100),
  });
  const size = 16 * MEBIBYTE;
  const socket = await connect();
  const headers = { connection: null, 'content-length': `${size + 4}` };
  socket.write(requestHead('POST /a HTTP/1.1', headers));
  socket.write(Buffer.alloc(size));
  const [answer] = await once(socket, 'data');
  expect(String(answer)).toContain('413 Payload Too Large');
  // The announced length is 16 MiB and 4 bytes. 'GET ' is those last four, and the next request
  // begins right after them. Its url would come out wrong if the front lost count after the early
  // answer.
  socket.write(`GET ${requestHead('GET /b HTTP/1.1')}`);
  expect(await textOf(socket)).toContain('too large');
  expect(pages.requests.map(({ url }) => url)).toEqual(['/a', '/b']);
});

test('a program that fails amid its answer leaves a broken answer, never a whole one', async () => {
  const { exchange, front } = await frontRig({
    answer(_, response) {
      response.write('half');
      setTimeout(() => response.destroy(), 50);
    },
  });
  const answer = await exchange(requestHead());
  expect(answer).toContain('half');
  // The empty chunk would mark the answer as complete, and the page could not tell that half is
  // missing.
  expect(answer.endsWith('0\r\n\r\n')).toBe(false);
  expect(front.counters()).toEqual({ 'failed:pages': 1 });
});

test('says when a program is gone or fails before it answers', async () => {
  const { exchange, front, pages } = await frontRig({
    answer: (_, response) => void response.destroy(),
  });
  // Three ways to be gone: the connection breaks before an answer, the server no longer listens,
  // and no upstream is set. The first two count as failed, the last as unavailable with a wait of
  // one second.
  expect(await exchange(requestHead())).toMatch(/^HTTP\/1\.1 502 Bad Gateway\r\n/);
  pages.server.close();
  expect(await exchange(requestHead())).toMatch(/^HTTP\/1\.1 502 Bad Gateway\r\n/);
  front.setUpstream('pages', null);
  const gone = await exchange(requestHead());
  expect(gone).toMatch(/^HTTP\/1\.1 503 Service Unavailable\r\n/);
  expect(gone).toContain('\r\nretry-after: 1\r\n');
  expect(front.counters()).toEqual({ 'failed:pages': 2, 'unavailable:pages': 1 });
});

test('a page that leaves takes its request back from the program', async () => {
  const { connect, pages, front } = await frontRig({ answer: () => {} });
  const socket = await connect();
  socket.write(requestHead());
  const [, response] = await once(pages.server, 'request');
  socket.destroy();
  // The program sees its response close, so it can stop its work. A page that leaves is not
  // counted as a failure.
  await once(response, 'close');
  expect(front.counters()).toEqual({});
});

test('requests sent ahead reach their program one by one, and not at all without their page', async () => {
  const { connect, pages } = await frontRig({ answer: () => {} });
  const socket = await connect();
  socket.write(requestHead('GET /a HTTP/1.1', { connection: null }).repeat(3));
  const [, first] = await once(pages.server, 'request');
  // The second request arrives only once the first is answered. The third is still waiting when
  // the page leaves and must not reach the program.
  first.end('a');
  const [, second] = await once(pages.server, 'request');
  socket.destroy();
  await once(second, 'close');
  expect(pages.requests).toHaveLength(2);
});

test('an unreadable end of a request is never answered into the midst of an answer', async () => {
  const { connect } = await frontRig({ answer: (_, response) => void response.write('half') });
  const socket = await connect();
  const chunked = { 'transfer-encoding': 'chunked' };
  socket.write(requestHead('POST / HTTP/1.1', chunked));
  // Reading starts before the bad chunk is sent, so nothing of the answer is missed.
  const text = textOf(socket);
  await once(socket, 'data');
  // By now the answer has begun; an error written here would look like part of its body.
  socket.write('no size\r\n');
  expect(await text).not.toContain('Bad Request');
});

test.each([
  ['/desktop', '302 Found'],
  ['https://elsewhere.example/', '502 Bad Gateway'],
  ['//elsewhere.example/', '502 Bad Gateway'],
  ['http://[', '502 Bad Gateway'],
])('a program that redirects a page to %s answers it with %s', async (location, status) => {
  const { exchange } = await frontRig({
    answer: (_, response) => void response.writeHead(302, { location }).end('moved'),
  });
  expect(await exchange(requestHead())).toContain(status);
});
