/*
 * Checks how the front treats connections over their life: locking, failed handshakes, limits on
 * clients that have not shown the secret, slow requests and the final close. Most tests work on a
 * rig that is already open and unlocked; those about the state before opening or after closing
 * create a bare front and close it themselves. The counters serve as the record of why a
 * connection went. Several tests depend on the order of awaits, because they observe events that
 * come only once.
 */
import { once } from 'node:events';
import { connect as connectPlain } from 'node:net';
import { Duplex } from 'node:stream';
import { type ConnectionOptions, connect as connectTls } from 'node:tls';
import { expect, test } from 'vitest';
import { createLocalFront } from '../../../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../../../src/main/local/front/prepare-local-shell.ts';
import { LOCAL_HOST } from '../../../../src/shared/contracts/local-constants.ts';
import { frontRig, MATERIAL, requestHead, textOf } from './front-rig.ts';

test('is locked until the first unlock, and tells a stranger nothing of it', async () => {
  const { exchange, front, pages } = await frontRig();
  // Asked of a fresh front, because the rig has already unlocked its own.
  expect(createLocalFront({ routes: LOCAL_DEFAULT_ROUTES }).isLocked).toBe(true);
  front.setLocked(true);
  const known = await exchange(requestHead());
  expect(known).toMatch(/^HTTP\/1\.1 403 Forbidden\r\n/);
  // A wrong secret gets the same bytes as the right one does while locked, so the answer does not
  // give the lock away; only the counters differ.
  expect(await exchange(requestHead('GET / HTTP/1.1', { 'x-kelvora-local-secret': 'x' }))).toBe(
    known,
  );
  expect(front.counters()).toEqual({ 'refused:locked': 1, 'refused:secret': 1 });
  expect(pages.requests).toEqual([]);
  front.setLocked(false);
  expect(await exchange(requestHead())).toContain('pages');
});

test('a lock cuts every connection in the same call, what is on its way included', async () => {
  // The answer writes 16 MiB and never ends the response, so the transfer is still open when the
  // lock falls.
  const { connect, front, pages } = await frontRig({
    answer: (_, response) => void response.write(Buffer.alloc(16 * 1024 * 1024)),
  });
  const [loading, idle] = [await connect(), await connect()];
  // A client that does not read makes the data pile up along the way, which is what the lock has
  // to discard.
  loading.pause();
  loading.write(requestHead());
  const [, response] = await once(pages.server, 'request');
  // Gives the transfer time to fill the buffers, so that the lock hits data already on its way.
  await new Promise(resolve => setTimeout(resolve, 100));
  front.setLocked(true);
  const texts = [textOf(loading), textOf(idle)];
  // Shows that the connection to the program is cut too, not only the one to the page. Nothing is
  // awaited between the lock and this listener, so the event cannot slip by.
  await once(response, 'close');
  const [loaded = '', nothing] = await Promise.all(texts);
  // What the page's own system had already taken in, but nothing that still lay on our side.
  expect(loaded.length).toBeLessThan(8 * 1024 * 1024);
  expect(nothing).toBe('');
});

test.each<[string, ConnectionOptions]>([
  ['no name', { servername: '' }],
  ['another name', { servername: 'example.org' }],
  ['the name in capitals', { servername: 'WORKSPACE.KELVORA.INTERNAL' }],
  ['an older protocol', { maxVersion: 'TLSv1.2' }],
  ['HTTP/2 only', { ALPNProtocols: ['h2'] }],
])('shakes no hands with a client of %s', async (_, options) => {
  const { connect, front } = await frontRig();
  // With its own certificate check off, the client has no reason to give up, so the failure must
  // come from the front's side.
  const client = connect({ ...options, rejectUnauthorized: false });
  await expect(client).rejects.toThrow();
  // The client can see its error before the front has counted it, hence the polling.
  await expect.poll(() => front.counters()).toEqual({ 'tls-refused': 1 });
});

test("does not count the browser engine's first handshake as a stranger's", async () => {
  const { front } = await frontRig();
  // A TLS client on a fake wire: its first write is the ClientHello, which is kept as bytes. The
  // write is never acknowledged, so nothing more follows.
  const hello = await new Promise<Buffer>(resolve => {
    const wire = new Duplex({ read() {}, write: bytes => resolve(bytes) });
    connectTls({ socket: wire, servername: LOCAL_HOST });
  });
  // Each round replays the hello over plain TCP, waits for the front's reply and then breaks off
  // with an alert. Only the reason differs, and the single count at the end shows that
  // `certificate unknown` is left out while `handshake failure` is counted.
  for (const alert of [CERTIFICATE_UNKNOWN, HANDSHAKE_FAILURE]) {
    const socket = connectPlain(front.port, '127.0.0.1');
    socket.write(hello);
    await once(socket, 'data');
    socket.write(Buffer.from([...ALERT, alert]));
    // Without resume() the unread data would hold back the end of the stream, and close might not
    // come.
    await once(socket.resume(), 'close');
  }
  expect(front.counters()).toEqual({ 'tls-refused': 1 });
});

/** A fatal one in the clear, without the last byte, which says why. */
const ALERT = [21, 3, 3, 0, 2, 2];
const CERTIFICATE_UNKNOWN = 46;
const HANDSHAKE_FAILURE = 40;

test('shows no certificate before it is open, and serves nothing to plain HTTP', async () => {
  const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
  const port = await front.listen();
  const socket = connectPlain(port, '127.0.0.1');
  // Ends the sending side at once; the loop below then reads until the front closes its own.
  socket.end(requestHead());
  let text = '';
  for await (const bytes of socket) text += bytes.toString('latin1');
  expect(text).not.toContain('HTTP');
  await front.close();
});

test('strangers displace only strangers', async () => {
  const { connect, front } = await frontRig({ maxUnprovenConnections: 2 });
  const known = await connect();
  // Taking the `connection: close` default away keeps this connection open after the answer. The
  // request carries the secret, which takes the connection out of the group that the limit of 2
  // applies to.
  known.write(requestHead('GET / HTTP/1.1', { connection: null }));
  await once(known, 'data');
  // Three silent connections follow with room for two, so the third pushes out the oldest. The
  // known one is older still and must stay.
  const oldest = await connect();
  const cut = textOf(oldest);
  await connect();
  await connect();
  await cut;
  expect(front.counters()).toEqual({ 'unproven-let-go': 1 });
  // Now with `connection: close`, so that textOf comes to its end.
  known.write(requestHead());
  expect(await textOf(known)).toContain('pages');
});

test('lets a connection go whose request does not come to its end', async () => {
  const { connect, front } = await frontRig({ headersTimeoutMs: 100 });
  const socket = await connect();
  // The blank line that ends a head never comes. After 100 ms the front closes without an answer
  // and counts the connection as idle.
  socket.write('GET / HTTP/1.1\r\n');
  expect(await textOf(socket)).toBe('');
  expect(front.counters()).toEqual({ 'idle-let-go': 1 });
});

test('the end is final', async () => {
  const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
  // Calls made at the same time and later ones all give the same port, so the set has one member.
  const ports = await Promise.all([front.listen(), front.listen()]);
  expect(new Set([...ports, await front.listen(), front.port]).size).toBe(1);
  // A secret of 31 bytes is one short. A refused open() leaves the front usable, as the successful
  // call further down shows.
  for (const requestSecret of [Buffer.alloc(32), Buffer.alloc(31, 1)]) {
    expect(() => front.open({ ...MATERIAL, requestSecret })).toThrow('a wiped one is refused');
  }
  expect(() => front.setUpstream('pages', { port: 0, hopSecret: Buffer.alloc(32, 1) })).toThrow(
    'Invalid upstream port.',
  );
  front.open(MATERIAL);
  expect(front.isOpen).toBe(true);
  // Closing twice at once is allowed, but afterwards neither listen() nor open() brings the front
  // back.
  await Promise.all([front.close(), front.close()]);
  expect(front.isOpen).toBe(false);
  const stopped = { code: 'LOCAL_SUPERVISOR_STOPPED' };
  await expect(front.listen()).rejects.toMatchObject(stopped);
  expect(() => front.open(MATERIAL)).toThrow(expect.objectContaining(stopped));

  // Closing while listen() is still under way makes the pending call fail with the same code
  // instead of handing out a port.
  const never = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
  const listening = never.listen();
  await never.close();
  await expect(listening).rejects.toMatchObject(stopped);
});
