/*
 * Tests over real loopback sockets how connections are kept narrow. A caller that proves nothing
 * gets one request looked at before its connection closes, a proven tunnel delivers its bytes raw,
 * and callers are told apart by address as well as by port. The order of writes and awaited events
 * matters throughout, because it decides how the bytes arrive.
 */
import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { serveLoopback } from '../../programs/shared/loopback-server.ts';
import { clientConnections } from '../../src/shared/client-connections.ts';
import { loopbackHttp } from '../../src/shared/loopback-http.ts';
import { frontRig } from '../main/local/front/front-rig.ts';

/**
 * Connects to a server that holds a 32-byte `hop` but never sends it, so the caller stays a
 * stranger. The empty error handler is needed because a socket error without a listener would be
 * thrown.
 */
async function programDoor() {
  const hop = Buffer.alloc(32, 1);
  const { port, close } = await serveLoopback({ hop, answer: (_, response) => response.end() });
  onTestFinished(close);
  return connect(port, '127.0.0.1').on('error', () => {});
}

it.each([
  ['the front', async () => (await frontRig()).connect()],
  ['a local program', programDoor],
])('%s looks at one request of a stranger, however many are sent ahead', async (_, open) => {
  const looked = vi.fn();
  // Node publishes on this channel for each request its HTTP servers start, so even a request that
  // no handler answers is counted. The channel belongs to the whole process, hence the
  // unsubscribing afterwards.
  subscribe('http.server.request.start', looked);
  onTestFinished(() => void unsubscribe('http.server.request.start', looked));
  const stranger = await open();
  // `resume` throws away the replies; with unread data the socket might never reach the `close`
  // awaited below.
  stranger.resume().write('GET / HTTP/1.1\r\nhost: x\r\n\r\n'.repeat(10_000));
  await new Promise(resolve => stranger.once('close', resolve));
  expect(looked).toHaveBeenCalledOnce();
});

it('never reads as HTTP what a tunnel says, in whatever pieces its request came', async () => {
  const { server, open, prove, close } = loopbackHttp(() => {});
  onTestFinished(close);
  const client = connect({ port: await open(), host: '127.0.0.1', noDelay: true });
  client.on('error', () => {});
  const [served] = (await once(server, 'connection')) as [Socket];
  const tunnel = once(server, 'connect') as Promise<[IncomingMessage]>;
  // The head is cut before its very last line feed, so the request is complete only with the
  // second piece. Waiting for each piece to arrive keeps the two from merging into one read.
  for (const piece of ['CONNECT a:1 HTTP/1.1\r\n\r', '\n']) {
    client.write(piece);
    await once(served, 'data');
  }
  prove((await tunnel)[0]);
  // A complete HTTP request on purpose: it must come out of the served socket as plain data, byte
  // for byte.
  client.write('GET / HTTP/1.1\r\n\r\n');
  expect(String(await once(served, 'data'))).toBe('GET / HTTP/1.1\r\n\r\n');
});

it('tells strangers apart who come from one port of several addresses', async () => {
  const letGo = vi.fn();
  const clients = clientConnections(1, letGo);
  const server = createServer(clients.admit).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const place = { port: (server.address() as AddressInfo).port, host: '127.0.0.1' };
  const first = connect(place).on('error', () => {});
  // The local port is known only once the connection stands, and the second client needs it.
  await once(first, 'connect');
  const second = connect({ ...place, localAddress: '127.0.0.2', localPort: first.localPort });
  await new Promise(resolve => first.once('close', resolve));
  expect(letGo).toHaveBeenCalledOnce();
  second.destroy();
});
