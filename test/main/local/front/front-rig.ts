/*
 * Builds a working front with two small HTTP programs behind it, all in the test's own process and
 * on real loopback sockets. A test gets the front, the programs with their records of what
 * arrived, and ways to open a TLS connection or send raw bytes. The head builders write requests
 * as plain text, so a test can also send what no HTTP client would. Everything opened here is
 * registered for clean-up with the running test, so frontRig must be called from inside one.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { type ConnectionOptions, connect, type TLSSocket } from 'node:tls';
import { onTestFinished } from 'vitest';
import {
  createLocalFront,
  type LocalFront,
  type LocalFrontOptions,
} from '../../../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../../../src/main/local/front/prepare-local-shell.ts';
import {
  generateCertificateKeyPair,
  issueInstallationCertificate,
} from '../../../../src/main/local/vault/certificate/installation-certificate.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';

/**
 * Made once when the module loads, so all the tests that import it share one key pair, certificate
 * and secret.
 */
const keys = generateCertificateKeyPair();
const certificatePem = issueInstallationCertificate(keys, Date.now());
const privateKeyPem = keys.privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();
const requestSecret = randomBytes(32);
export const SECRET = requestSecret.toString('base64url');
/**
 * The freeze is shallow: the fields cannot be replaced, but the bytes of requestSecret can still
 * be changed. A test that needs another value spreads this object into a new one.
 */
export const MATERIAL = Object.freeze({
  certificatePem,
  privateKeyPem,
  publicKey: keys.publicKey,
  requestSecret,
});

interface Program {
  readonly port: number;
  readonly server: Server;
  /** The request lines with their bodies, as the program itself has read them. */
  readonly seen: string[];
  /**
   * Filled as soon as a request's head arrives, whereas `seen` waits for the whole body. An empty
   * list here therefore proves more than an empty `seen`.
   */
  readonly requests: IncomingMessage[];
}

/** A program that notes what reaches it, and answers with its name unless told otherwise. */
async function program(name: string, answer?: RequestListener): Promise<Program> {
  const seen: string[] = [];
  const requests: IncomingMessage[] = [];
  const reply: RequestListener = (request, response) => {
    text(request).then(
      body => {
        // Without a body the text would end in a blank, which trim() takes off: `GET /` and not
        // `GET / `.
        seen.push(`${request.method} ${request.url} ${body}`.trim());
        response.end(name);
      },
      // The front has cut it off.
      () => response.destroy(),
    );
  };
  const server = createServer({ keepAliveTimeout: 60_000 }, (request, response) => {
    requests.push(request);
    // A test's own answer replaces the default reply altogether, and `seen` then stays empty
    // because only the default fills it.
    (answer ?? reply)(request, response);
  });
  // Port 0 lets the system pick a free one, so test files can run side by side; the real port is
  // read from address() afterwards.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    // close() alone would leave a response still in progress open until it ended.
    server.closeAllConnections();
    server.close();
  });
  return { port: (server.address() as AddressInfo).port, server, seen, requests };
}

interface FrontRig {
  readonly front: LocalFront;
  readonly pages: Program;
  readonly backend: Program;
  connect(options?: ConnectionOptions): Promise<TLSSocket>;
  /** Sends the bytes as they stand and reads until the connection ends. */
  exchange(bytes: string): Promise<string>;
}

export async function frontRig(
  options: Partial<LocalFrontOptions> & { readonly answer?: RequestListener } = {},
): Promise<FrontRig> {
  const { answer, ...frontOptions } = options;
  // The test's options are spread last and so win over both defaults.
  const front = createLocalFront({
    routes: LOCAL_DEFAULT_ROUTES,
    // Both sides live in this process: while one is busy, the other's time runs out.
    handshakeTimeoutMs: 60_000,
    ...frontOptions,
  });
  // Registered before listen(), so the front is closed even if the set-up fails further down.
  onTestFinished(() => front.close());
  const port = await front.listen();
  const [pages, backend] = await Promise.all([
    program('pages', answer),
    program('backend', answer),
  ]);
  front.open(MATERIAL);
  // The two programs get different hop secrets, so they do not share one.
  front.setUpstream('pages', { port: pages.port, hopSecret: Buffer.alloc(32, 1) });
  front.setUpstream('backend', { port: backend.port, hopSecret: Buffer.alloc(32, 2) });
  // A new front starts locked; without this call it would refuse every request of the rig.
  front.setLocked(false);

  // The caller's options come last, so a test can change the server name or the protocol. once()
  // rejects when the socket reports an error first, which is how a failed handshake reaches the
  // test as a rejected promise.
  async function open(connection: ConnectionOptions = {}): Promise<TLSSocket> {
    const socket = connect({
      port,
      host: '127.0.0.1',
      servername: LOCAL_HOST,
      ca: certificatePem,
      ...connection,
    });
    onTestFinished(() => void socket.destroy());
    await once(socket, 'secureConnect');
    // A cut connection ends with a reset.
    return socket.on('error', () => {});
  }

  return {
    front,
    pages,
    backend,
    connect: open,
    // Resolves only when the connection closes, so the bytes must lead the front to close it;
    // requestHead asks for that by default. Latin-1 sends each character up to \xff as one byte,
    // which keeps raw bytes such as \x16 intact.
    async exchange(bytes) {
      const socket = await open();
      socket.write(bytes, 'latin1');
      return textOf(socket);
    },
  };
}

/** Everything that the socket still brings. */
export async function textOf(socket: TLSSocket): Promise<string> {
  let text = '';
  socket.on('data', bytes => {
    text += bytes.toString('latin1');
  });
  // A test may have paused the socket, and adding a data listener does not undo an explicit
  // pause().
  socket.resume();
  // The close event comes only once; waiting for it on a socket already closed would never end.
  if (!socket.closed) await new Promise(resolve => socket.once('close', resolve));
  return text;
}

/** The head of a request as a page of the private origin sends it; null takes a header away. */
export function requestHead(
  line = 'GET / HTTP/1.1',
  headers: Readonly<Record<string, string | null>> = {},
): string {
  // Names replace a default only when written in lower case, as here.
  const all = {
    host: LOCAL_HOST,
    'x-kelvora-local-secret': SECRET,
    'sec-fetch-site': 'same-origin',
    connection: 'close',
    ...headers,
  };
  // Values go in unescaped on purpose: one that contains a line break adds further header lines,
  // which is how the tests send doubled or broken headers.
  const lines = Object.entries(all).flatMap(([name, value]) =>
    value === null ? [] : [`${name}: ${value}\r\n`],
  );
  return `${line}\r\n${lines.join('')}\r\n`;
}

/**
 * Turns the ordinary head into a WebSocket request. The caller's headers still come last, so null
 * removes the origin or the secret here too.
 */
export function upgradeHead(
  target = '/ws/events',
  headers: Readonly<Record<string, string | null>> = {},
): string {
  return requestHead(`GET ${target} HTTP/1.1`, {
    origin: LOCAL_ORIGIN,
    connection: 'Upgrade',
    upgrade: 'websocket',
    'sec-websocket-version': '13',
    'sec-websocket-key': 'dGhlIHNhbXBsZSBub25jZQ==',
    ...headers,
  });
}
