/*
 * Takes WebSocket upgrades through the front to a backend, once with a real client and otherwise
 * with raw bytes, so that the text of the handshake can be compared exactly. In the raw tests the
 * backend's upgrade listener writes its answer by hand or drops the socket. The cases run from an
 * agreed connection over refusals and failures to a lock that falls during or after the handshake.
 */
import { once } from 'node:events';
import type { Socket } from 'node:net';
import type { ConnectionOptions } from 'node:tls';
import { expect, test } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { frontRig, MATERIAL, SECRET, textOf, upgradeHead } from './front-rig.ts';

/**
 * The page gets these lines whatever wording the backend chose: its "101 Yes" and lower-case names
 * are replaced, and its other headers follow.
 */
const SWITCH = 'HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n';

test('a page and the backend speak through it, to the last word', async () => {
  const { front, backend } = await frontRig();
  const server = new WebSocketServer({ server: backend.server, path: '/ws/events' });
  server.on('connection', socket => {
    socket.on('message', (message, binary) => {
      socket.send(message, { binary });
      // The close comes directly after the echo, so the 8 MiB still under way must reach the page
      // before the connection ends.
      socket.close(1000, 'done');
    });
  });
  // The client connects by IP address, so the host name for TLS has to be given apart, as does the
  // host header.
  const tls: ConnectionOptions = { servername: LOCAL_HOST };
  const page = new WebSocket(`wss://127.0.0.1:${front.port}/ws/events`, {
    ...tls,
    ca: MATERIAL.certificatePem,
    origin: LOCAL_ORIGIN,
    headers: { host: LOCAL_HOST, 'x-kelvora-local-secret': SECRET },
  });
  await once(page, 'open');
  const large = Buffer.alloc(8 * 1024 * 1024, 'x');
  page.send(large);
  // Both listeners are attached before either is awaited, since the close may follow the message
  // too quickly for one attached later.
  const [[message], [code, reason]] = await Promise.all([
    once(page, 'message'),
    once(page, 'close'),
  ]);
  expect(large.equals(message)).toBe(true);
  expect([code, String(reason)]).toEqual([1000, 'done']);
});

test('bytes sent along with either side of the handshake arrive', async () => {
  const { exchange, backend } = await frontRig();
  backend.server.on('upgrade', (_, socket: Socket) => {
    socket.write(
      'HTTP/1.1 101 Yes\r\nupgrade: websocket\r\nconnection: upgrade\r\nx-a: b\r\n\r\nearly ',
    );
    // Node hands bytes that arrive together with the request to the upgrade listener as a third
    // argument, which is ignored here. Hearing "head" as data therefore means that the front sent
    // it on separately.
    socket.once('data', bytes => socket.end(`heard ${bytes}`));
  });
  expect(await exchange(`${upgradeHead()}head`)).toBe(`${SWITCH}x-a: b\r\n\r\nearly heard head`);
});

test('a backend that refuses is heard out, in one answer that cannot be split', async () => {
  const { exchange, backend } = await frontRig();
  backend.server.on('upgrade', (_, socket: Socket) => {
    socket.end('HTTP/1.1 403 Not you\r\nx-a: b\r\ncontent-length: 2\r\n\r\nno');
  });
  expect(await exchange(upgradeHead())).toBe(
    'HTTP/1.1 403 Not you\r\nx-a: b\r\ncontent-length: 2\r\nconnection: close\r\n\r\nno',
  );
});

test('says when the backend is gone or fails', async () => {
  const { exchange, backend, front } = await frontRig();
  backend.server.on('upgrade', (_, socket: Socket) => socket.destroy());
  // A backend that drops the socket gives 502, while having no upstream at all gives 503, and each
  // is counted under its own name.
  expect(await exchange(upgradeHead())).toMatch(/^HTTP\/1\.1 502 Bad Gateway\r\n/);
  front.setUpstream('backend', null);
  expect(await exchange(upgradeHead())).toMatch(/^HTTP\/1\.1 503 Service Unavailable\r\n/);
  expect(front.counters()).toEqual({ 'failed:backend': 1, 'unavailable:backend': 1 });
});

test('a lock cuts both ends at once', async () => {
  const { connect, backend, front } = await frontRig();
  const accepted = new Promise<Socket>(resolve => {
    backend.server.on('upgrade', (_, socket: Socket) => {
      socket.write('HTTP/1.1 101 Yes\r\nupgrade: websocket\r\nconnection: upgrade\r\n\r\n');
      // Cutting the connection can raise an error on this socket, and an error event without a
      // listener would be thrown.
      socket.on('error', () => {});
      resolve(socket);
    });
  });
  const page = await connect();
  page.write(upgradeHead());
  // The handshake answer is consumed here, so the text collected from now on is empty only if
  // nothing passes after the lock.
  await once(page, 'data');
  const program = await accepted;
  const ends = Promise.all([textOf(page), new Promise(resolve => program.once('close', resolve))]);
  front.setLocked(true);
  program.write('too late');
  expect((await ends)[0]).toBe('');
});

test('a page that resets its refused WebSocket ends nothing but that', async () => {
  const { connect, exchange } = await frontRig();
  for (const head of [upgradeHead('/desktop'), upgradeHead()]) {
    const page = await connect();
    page.write(head);
    // The page leaves without waiting, so the front may be answering a socket that is already
    // gone. The exchange after the loop shows that it still serves others.
    page.destroy();
  }
  expect(await exchange(upgradeHead('/desktop'))).toMatch(/^HTTP\/1\.1 403 /);
});

test('an agreement that comes after the lock joins nobody', async () => {
  const { connect, backend, front } = await frontRig();
  const asked = new Promise<Socket>(resolve => {
    backend.server.on('upgrade', (_, socket: Socket) => resolve(socket.on('error', () => {})));
  });
  const page = await connect();
  page.write(upgradeHead());
  const program = await asked;
  const text = textOf(page);
  program.write('HTTP/1.1 101 Yes\r\nupgrade: websocket\r\nconnection: upgrade\r\n\r\nearly');
  front.setLocked(true);
  // Lock and unlock run in one turn, before the front can read the agreement. It is open again
  // when the agreement arrives, and still must not join a page that asked before the lock.
  front.setLocked(false);
  expect(await text).toBe('');
  // The socket may be closed already, and waiting for a second close event would never end.
  if (!program.closed) await once(program, 'close');
});
