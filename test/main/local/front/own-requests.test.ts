/*
 * Checks requests that the main side itself sends through the front to a backend set up by the
 * rig. A fetch resolves once status and headers are there, and the body is read afterwards, so an
 * answer that breaks later shows up as an error of the reading loop.
 */
import { createHash, randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { frontRig } from './front-rig.ts';

const REQUEST = { target: '/ws/files', headers: ['Cookie', 'auth_token=a'] };
const digest = () => createHash('sha256');

test('the main side fetches a long answer whole, while the program waits for a slow reader', async () => {
  const sent = randomBytes(16 * 1024 * 1024);
  let isSent = false;
  const { front, backend } = await frontRig({
    answer: (_, response) =>
      void response.end(sent, () => {
        isSent = true;
      }),
  });
  const { status, body } = await front.fetch(REQUEST);
  // With nobody reading, 16 MiB do not fit into the buffers on the way, so after 200 ms the end
  // callback of the backend must still be waiting.
  await new Promise(resolve => setTimeout(resolve, 200));
  expect([status, isSent]).toEqual([200, false]);
  const read = digest();
  for await (const bytes of body) read.update(bytes);
  expect(read.digest('hex')).toBe(digest().update(sent).digest('hex'));
  expect(backend.requests[0]?.headers.cookie).toBe('auth_token=a');
});

test('an answer that breaks off fails, and so does one that a lock or its reader gives up', async () => {
  const { front } = await frontRig({
    answer(request, response) {
      // Ten bytes are promised and four are sent, so the answer stays open until the backend, the
      // reader or the lock ends it.
      response.writeHead(200, { 'content-length': 10 }).write('half');
      if (request.url === '/ws/broken') setTimeout(() => response.destroy(), 50);
    },
  });
  const broken = await front.fetch({ ...REQUEST, target: '/ws/broken' });
  await expect(wholeOf(broken.body)).rejects.toThrow();

  const reader = new AbortController();
  const left = await front.fetch({ ...REQUEST, signal: reader.signal });
  reader.abort();
  await expect(wholeOf(left.body)).rejects.toThrow();

  const locked = await front.fetch(REQUEST);
  front.setLocked(true);
  await expect(wholeOf(locked.body)).rejects.toThrow();
  // While the lock holds, the fetch itself rejects, before there is a body to read.
  await expect(front.fetch(REQUEST)).rejects.toThrow();
});

async function wholeOf(body: AsyncIterable<Buffer>) {
  for await (const _ of body);
}
