/*
 * Runs the request built by createRadioRequest against a played internet, where a Node request
 * listener acts as the station, so headers, held-back streams and broken connections can be
 * observed from both ends. The helper sets up the station, a site filter that allows only https,
 * and one abort signal shared by all requests of a test.
 */
import { once } from 'node:events';
import type { RequestListener, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { buffer, text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { expect, test } from 'vitest';
import { settled } from '../../../support/manual-clock.ts';
import { internetForTest } from '../../../support/played-internet.ts';
import { radioPorts } from '../radio-ports.ts';

const STATION = 'radio.example.com';

async function radio(station: RequestListener) {
  const internet = await internetForTest();
  internet.answer(STATION, station);
  const { request } = radioPorts(internet, url =>
    url.startsWith('https:') ? 'allowed' : 'blocked',
  );
  const open = new AbortController();
  const ask = (url: string) =>
    request({ url, addresses: ['1.2.3.4'], headers: { Accept: 'audio/*' }, signal: open.signal });
  return { internet, ask, abort: () => open.abort() };
}

test('says no more than it must, and follows nobody elsewhere', async () => {
  const heard: unknown[] = [];
  const { ask } = await radio((request, response) => {
    heard.push(request.url, request.headers);
    response.writeHead(302, { Location: '/b', 'Set-Cookie': 'a=1' }).end('moved');
  });
  const headers = {
    'user-agent': 'Kelvora/1.0',
    accept: 'audio/*',
    host: STATION,
    connection: 'close',
  };
  for (const path of ['/a', '/c']) {
    const { statusCode, headers, body } = await ask(`https://${STATION}${path}`);
    // The redirect comes back as an ordinary answer with a readable body, and its location is a
    // list.
    expect([statusCode, headers.location, await text(body)]).toEqual([302, ['/b'], 'moved']);
  }
  // The headers are compared as a whole, so nothing beyond these four was sent and the cookie from
  // the first answer did not return with the second. '/b' was not asked for.
  expect(heard).toEqual(['/a', headers, '/c', headers]);
});

test('sends nothing that the site filter keeps back', async () => {
  const { internet, ask } = await radio(() => {});
  // The filter refuses the first address for its scheme. It allows the second, which is refused
  // for the user name in it.
  for (const url of [`http://${STATION}/`, `https://${STATION}@${STATION}/`]) {
    await expect(ask(url)).rejects.toMatchObject({ code: 'blocked-by-site-filter' });
  }
  expect(internet.reached).toEqual([]);
});

test('holds a station back while nobody reads it', async () => {
  const piece = Buffer.alloc(64 * 1024);
  // 512 pieces of 64 KiB make 32 MiB for each path, meant to be more than the buffers on the way
  // can take in.
  const left = { '/unread': 512, '/read': 512 };
  function* sound(path: keyof typeof left) {
    // The count falls when the next piece is asked for, so it shows how far the station has got.
    for (; left[path] > 0; left[path] -= 1) yield piece;
  }
  const { ask, abort } = await radio(({ url }, response) => {
    pipeline(Readable.from(sound(url as keyof typeof left)), response).catch(() => {});
  });
  // Its body is left unread while the second request runs to the end, so one idle reader must not
  // hold up another.
  await ask(`https://${STATION}/unread`);
  const { body } = await ask(`https://${STATION}/read`);
  expect((await buffer(body)).length).toBe(512 * piece.length);
  expect(left['/unread']).toBeGreaterThan(0);
  // Ends the unread answer, which would otherwise stay open. The catch above takes the failure
  // this causes at the station.
  abort();
});

// The last row writes past the response straight into the socket, which breaks the framing of the
// HTTP body.
test.each<[string, (abort: () => void, response: ServerResponse) => void]>([
  ['is given up', abort => abort()],
  ['breaks off', (_, response) => response.destroy()],
  ['turns into nonsense', (_, response) => response.socket?.end('nonsense')],
])('an answer that nobody reads and that %s is no fault of the program', async (_, end) => {
  let answering: ServerResponse | undefined;
  const { ask, abort } = await radio((_, response) => {
    answering = response;
    response.write('sound');
  });
  const { body } = await ask(`https://${STATION}/`);
  if (answering === undefined) throw new Error('The station was not asked.');
  // Listens before the end is set off, since a close that came earlier would be missed.
  const closed = once(answering, 'close');
  end(abort, answering);
  await closed;
  // The body still has no reader here, and an error event without a listener would be thrown. The
  // failure must wait until the body is read.
  await settled();
  await expect(buffer(body)).rejects.toThrow('aborted');
});
