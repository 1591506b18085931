/*
 * Runs the account HTTP transport against a real TLS server on the loopback interface, and checks
 * both the outcome it reports and the bytes that reach the other end. Each test calls served,
 * which makes a certificate, starts a server with one fixed answer, and hands back send to issue
 * requests and heard with the raw chunks that arrived. The sent flag of a failure tells whether
 * the request may already have left. Where a request has to be stopped beforehand, heard must stay
 * empty.
 */
import { once } from 'node:events';
import type { AddressInfo, Socket } from 'node:net';
import { createServer } from 'node:tls';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  singleHeader,
  type TransportRequest,
} from '../../../../../src/main/local/account/service/account-http.ts';
import { nodeAccountHttpTransport } from '../../../../../src/main/local/account/service/node-account-http-transport.ts';
import {
  generateCertificateKeyPair,
  issueSelfSignedCertificate,
} from '../../../../../src/main/local/vault/certificate/installation-certificate.ts';
import { createNetwork } from '../../../../../src/platform/network/network.ts';
import type { SystemProxy } from '../../../../../src/platform/protocol/records.ts';
import { systemProxy } from '../../../../support/system-proxy.ts';

const HOST = 'account.test';
const OK = 'HTTP/1.1 200 OK\r\n';
const tooLarge = { kind: 'failed', reason: 'answer-too-large', sent: true };
const unreached = { kind: 'failed', reason: 'connect-failed', sent: false };
const lost = { kind: 'failed', reason: 'connection-lost', sent: true };

/** A server that answers each request with these very bytes, or never. */
async function served(
  answer: string | null,
  { trusted = true, proxy = null }: { trusted?: boolean; proxy?: SystemProxy | null } = {},
) {
  const keys = generateCertificateKeyPair();
  // Valid from 60 seconds ago to 600 seconds ahead, so the handshakes of a test have to happen
  // within ten minutes of this call.
  const cert = issueSelfSignedCertificate({
    host: HOST,
    ...keys,
    notBefore: new Date(Date.now() - 60_000),
    notAfter: new Date(Date.now() + 600_000),
  });
  const heard: string[] = [];
  const sockets = new Set<Socket>();
  const server = createServer(
    { cert, key: keys.privateKey.export({ type: 'pkcs8', format: 'pem' }) },
    socket => {
      sockets.add(socket);
      // An emitter throws when an error event has no listener, so a connection cut by the client
      // would otherwise fail the run.
      socket.on('error', () => {});
      socket.on('data', bytes => {
        // Latin1 turns each byte into one character, so a request split at any byte can be joined
        // again without damage.
        heard.push(bytes.toString('latin1'));
        if (answer !== null) socket.end(answer, 'latin1');
      });
    },
  );
  server.on('tlsClientError', () => {});
  // Port 0 lets the system pick a free port, which is why the origin can be built only after the
  // listening event.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    // Closing the server does not cut open connections, and a server that never answers keeps them
    // open, so they are destroyed first.
    for (const socket of sockets) socket.destroy();
    server.close();
  });
  const origin = `https://${HOST}:${(server.address() as AddressInfo).port}`;
  const transport = nodeAccountHttpTransport({
    allowedOrigins: [origin],
    network: createNetwork({
      host: { call: async () => proxy as never },
      // Behind a proxy no name may be looked up here: nobody would know it.
      resolve: async () => (proxy ? [] : ['127.0.0.1']),
    }),
    // A fixed clock lets a test compare receivedAtMs exactly.
    now: () => 1234,
    ...(trusted && { trustedRoots: [cert] }),
  });
  return {
    heard,
    origin,
    // The request is spread last, so a test can override any default; the cap of 10 bytes keeps
    // the bodies in the tests short.
    send: (request: Partial<TransportRequest> = {}) =>
      transport.send({
        method: 'GET',
        url: `${origin}/v1/account?all`,
        headers: {},
        maxAnswerBytes: 10,
        timeoutMs: 60_000,
        ...request,
      }),
  };
}

test('an exchange carries just what was given, and keeps each value of a repeated header', async () => {
  const { send, heard } = await served(
    'HTTP/1.1 302 Found\r\nLocation: https://other.test/\r\nX-Two: a\r\nx-two: b\r\nContent-Length: 2\r\n\r\nhi',
  );

  const answer = await send({ method: 'POST', headers: { dpop: 'p' }, body: Buffer.from('body') });

  // The redirect comes back as a plain answer with its Location header and is not followed.
  expect(answer).toMatchObject({ kind: 'answer', status: 302, receivedAtMs: 1234 });
  if (answer.kind !== 'answer') return;
  expect(Buffer.from(answer.body).toString()).toBe('hi');
  expect(answer.headers['x-two']).toEqual(['a', 'b']);
  expect(singleHeader(answer, 'location')).toBe('https://other.test/');
  // Two values leave no single one to trust, so the result is null and not the first or the last.
  expect(singleHeader(answer, 'x-two')).toBeNull();
  const [head = '', body] = heard.join('').split('\r\n\r\n');
  expect(body).toBe('body');
  expect(head.split('\r\n')[0]).toBe('POST /v1/account?all HTTP/1.1');
  // The whole list of names is compared, so a header that the transport adds unasked, such as a
  // user agent, fails the test.
  expect(
    head
      .toLowerCase()
      .split('\r\n')
      .slice(1)
      .map(line => line.split(':')[0])
      .sort(),
  ).toEqual(['connection', 'content-length', 'dpop', 'host']);
});

// The cap is 10 bytes: ten digits pass, while a declared 11 fails though no body follows. Thirteen
// digits are refused for their count alone, as their value is just 1. Without a declared length
// the body ends when the server closes, so the eleventh character is what breaks the cap.
test.each([
  ['exactly the cap', `${OK}Content-Length: 10\r\n\r\n0123456789`, { kind: 'answer' }],
  ['a declared length over the cap', `${OK}Content-Length: 11\r\n\r\n`, tooLarge],
  ['a length of 13 digits', `${OK}Content-Length: 0000000000001\r\n\r\n1`, tooLarge],
  ['a length that is no number', `${OK}Content-Length: ten\r\n\r\n0123456789`, tooLarge],
  ['a body that grows over the cap', `${OK}\r\n01234567890`, tooLarge],
  ['a body that ends early', `${OK}Content-Length: 9\r\n\r\n01`, lost],
  ['no answer at all', '', lost],
  ['something else than HTTP', 'hello\r\n', lost],
])('%s', async (_, answer, outcome) => {
  const { send } = await served(answer);
  expect(await send()).toMatchObject(outcome);
});

test('a silent server, a changed mind and a server that nobody trusts', async () => {
  const { send, heard } = await served(null);
  const timeout = { kind: 'failed', reason: 'timeout', sent: true };
  // Long enough for the handshake on a busy computer; the server itself never answers.
  expect(await send({ timeoutMs: 3000 })).toEqual(timeout);

  // The timed-out request has already filled heard, so only growth beyond this count shows that
  // the new one is on the wire. Aborting earlier could give sent: false.
  const before = heard.length;
  const mind = new AbortController();
  const given = send({ signal: mind.signal });
  await expect.poll(() => heard.length).toBeGreaterThan(before);
  mind.abort();
  expect(await given).toEqual({ kind: 'failed', reason: 'aborted', sent: true });
  // The signal is already aborted when send is called, so nothing may go out.
  expect(await send({ signal: mind.signal })).toEqual({
    kind: 'failed',
    reason: 'aborted',
    sent: false,
  });

  // What a developer's computer may say must not open the account to a stranger.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { proxy } = await systemProxy();
  // Tried directly and through the proxy, each time with the certificate left out of the trusted
  // roots. The request must wait for a verified handshake, so heard stays empty.
  for (const way of [null, proxy]) {
    const stranger = await served(OK, { trusted: false, proxy: way });
    expect(await stranger.send()).toEqual(unreached);
    expect(stranger.heard).toEqual([]);
  }
});

test('behind a proxy each request has a tunnel of its own, and what it says stays between the two', async () => {
  const { proxy, asked, shown } = await systemProxy();
  const { send, origin, heard } = await served(`${OK}Content-Length: 0\r\n\r\n`, { proxy });
  for (const _ of [1, 2]) expect(await send()).toMatchObject({ kind: 'answer', status: 200 });
  const { host } = new URL(origin);
  // Two equal entries for two requests: the second did not reuse the first tunnel.
  expect(asked).toEqual([`${host} ${shown}`, `${host} ${shown}`]);
  expect(heard.join('')).not.toMatch(/proxy/i);

  // With the proxy out of reach the request fails; it must not fall back to a direct connection.
  const away = await served(OK, { proxy: { ...proxy, port: 9 } });
  expect(await away.send()).toEqual(unreached);
});

test('no address but its own is ever reached', async () => {
  const { send, origin, heard } = await served(`${OK}\r\n`);
  const { host } = new URL(origin);
  // Each address breaks one rule: plain http, a user name, a password, a fragment, the default
  // port instead of the server's own, and no origin at all.
  for (const url of [
    `http://${host}/`,
    `https://somebody@${host}/`,
    `https://:secret@${host}/`,
    `${origin}/#part`,
    `https://${HOST}/`,
    '/v1/account',
  ]) {
    expect(await send({ url }), url).toEqual({
      kind: 'failed',
      reason: 'address-not-allowed',
      sent: false,
    });
  }
  // A line feed inside a value could start a header of its own, so the request is refused before
  // it is sent.
  expect(await send({ headers: { authorization: 'Bearer a\nb' } })).toMatchObject({ sent: false });
  expect(heard).toEqual([]);
});
