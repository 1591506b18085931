/*
 * Measures what the front costs, beside the page server asked directly and a plain HTTPS proxy.
 * The parent writes a small and a large file, then forks itself once for each server, with a role
 * and its start values as JSON; each child opens its server and sends back the port. The page
 * server comes first, because the other two pass requests on to its port. Raw requests over
 * connections that stay open then give the figures, and medians over the rounds are printed.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { Agent, request as ask } from 'node:http';
import { createServer } from 'node:https';
import { type AddressInfo, connect as connectPlain } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect as connectTls } from 'node:tls';
import { fileURLToPath } from 'node:url';
import { pageServer } from '../../programs/pages/page-server.ts';
import { parentPort } from '../../programs/shared/parent-port.ts';
import { createLocalFront } from '../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../src/main/local/front/prepare-local-shell.ts';
import {
  generateCertificateKeyPair,
  issueInstallationCertificate,
} from '../../src/main/local/vault/certificate/installation-certificate.ts';
import {
  LOCAL_HOP_HEADER,
  LOCAL_HOST,
  LOCAL_SECRET_HEADER,
  secretHeaderValue,
} from '../../src/shared/contracts/local-constants.ts';
import { entriesOf } from '../../src/shared/record-of.ts';
import { inTurns, median } from '../measure.ts';

const SECRET = Buffer.alloc(32, 1);
const HOP = Buffer.alloc(32, 2);
const ROUNDS = 9;
/**
 * How long one load lasts; a way has three loads in a round, so its round takes at least 1.2
 * seconds.
 */
const ROUND_MS = 400;

interface Start {
  readonly folder: string;
  /**
   * Stays 0 for the page server itself, which does not read it.
   */
  readonly pagesPort: number;
  readonly certificatePem: string;
  readonly privateKeyPem: string;
}

/** Each runs in a process of its own, as the page server does in the program. */
const SERVERS = {
  async pages({ folder }: Start) {
    const settings = { appDirectory: folder };
    return (await pageServer.open({ hop: HOP, settings, secrets: {}, peers: {} }, parentPort()))
      .port;
  },
  async front({ pagesPort, certificatePem, privateKeyPem }: Start) {
    const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
    // The same secret that `load` puts into its header on the secure ways.
    front.open({ certificatePem, privateKeyPem, requestSecret: SECRET });
    front.setUpstream('pages', { port: pagesPort, hopSecret: HOP });
    front.setLocked(false);
    return front.listen();
  },
  /** What one writes without a second thought: it judges nothing and passes everything on. */
  async proxy({ pagesPort, certificatePem, privateKeyPem }: Start) {
    // Connections to the page server are used again; a new one for each request would make the
    // proxy look slower than it need be.
    const agent = new Agent({ keepAlive: true });
    const options = { cert: certificatePem, key: privateKeyPem };
    const server = createServer(options, (request, response) => {
      const { method, url, headers } = request;
      const program = { host: '127.0.0.1', port: pagesPort, agent };
      // The headers go on as they came, so the hop secret that `load` sent reaches the page server
      // by this way too.
      const passed = ask({ ...program, method, path: url, headers }, answer => {
        response.writeHead(answer.statusCode ?? 502, answer.headers);
        answer.pipe(response);
      });
      // Also ends the passed request, even without a body; until then it would not be complete.
      request.pipe(passed);
    });
    server.listen(0, '127.0.0.1');
    await once(server, 'listening');
    return (server.address() as AddressInfo).port;
  },
} as const;

const WAYS = {
  'without the front': { server: 'pages', secure: false },
  'through the front': { server: 'front', secure: true },
  'through a plain proxy': { server: 'proxy', secure: true },
} as const;
type Way = { readonly port: number; readonly secure: boolean };

const [, , role, start] = process.argv;
if (role !== undefined && role in SERVERS && start !== undefined) {
  const port = await SERVERS[role as keyof typeof SERVERS](JSON.parse(start));
  process.send?.(port);
  // The channel closes when the parent exits, and the server goes with it.
  process.on('disconnect', () => process.exit());
} else {
  await compareWays();
}

async function compareWays() {
  const folder = tmpdir();
  await writeFile(join(folder, 'small.js'), 'x'.repeat(1000));
  // Large enough that passing on the body outweighs the head, while the small file's 1000 bytes
  // measure the work for each request.
  await writeFile(join(folder, 'large.js'), 'x'.repeat(32 * 1024 * 1024));
  const keys = generateCertificateKeyPair();
  const material = {
    folder,
    certificatePem: issueInstallationCertificate(keys, Date.now()),
    privateKeyPem: keys.privateKey.export({ type: 'pkcs8', format: 'pem' }),
  };
  const launch = async (server: string, pagesPort = 0): Promise<number> => {
    const args = [server, JSON.stringify({ ...material, pagesPort })];
    const child = fork(fileURLToPath(import.meta.url), args);
    const [port] = await once(child, 'message');
    return port;
  };
  const pagesPort = await launch('pages');
  const ports = {
    pages: pagesPort,
    front: await launch('front', pagesPort),
    proxy: await launch('proxy', pagesPort),
  };

  const loadsOf = ({ server, secure }: (typeof WAYS)[keyof typeof WAYS]) => {
    const way = { port: ports[server], secure };
    // One after the other, so that they do not compete. The order matters: `medianOf` takes
    // requests from the first, megabytes from the second and the first byte from the third, where
    // a single connection waits behind no other.
    return async () => [
      await load(way, '/small.js', 16),
      await load(way, '/large.js', 2),
      await load(way, '/small.js', 1),
    ];
  };
  const ways = Object.entries(WAYS).map(([name, way]) => [name, loadsOf(way)] as const);
  for (const [name, rounds] of entriesOf(await inTurns(ROUNDS, Object.fromEntries(ways)))) {
    const medianOf = (kind: number, member: keyof Load) =>
      median(rounds.map(loads => loads[kind]?.[member] ?? 0));
    console.log(
      `${name}: ${medianOf(0, 'requests').toFixed(0)} requests/s, ` +
        `${medianOf(1, 'megabytes').toFixed(0)} MB/s, ` +
        `first byte after ${medianOf(2, 'firstByteMs').toFixed(2)} ms`,
    );
  }
  // The servers end with it.
  process.exit();
}

interface Load {
  /** A second, like the megabytes. */
  readonly requests: number;
  readonly megabytes: number;
  readonly firstByteMs: number;
}

/** Asks for the same file again and again on so many connections, each its next after the last. */
async function load({ port, secure }: Way, path: string, connections: number): Promise<Load> {
  // Brings its own line end, so that leaving it out adds no empty line, which would end the head
  // too early.
  const secret = secure ? `${LOCAL_SECRET_HEADER}: ${secretHeaderValue(SECRET)}\r\n` : '';
  const request =
    `GET ${path} HTTP/1.1\r\nhost: ${LOCAL_HOST}\r\n${secret}` +
    `${LOCAL_HOP_HEADER}: ${secretHeaderValue(HOP)}\r\n` +
    'accept: */*\r\naccept-encoding: gzip, deflate, br\r\nsec-fetch-site: same-origin\r\n\r\n';
  const firstBytes: number[] = [];
  let [requests, bytes] = [0, 0];

  // All connections stand before the clock starts, so no handshake is in the figures.
  const sockets = await Promise.all(
    Array.from({ length: connections }, async () => {
      const target = { port, host: '127.0.0.1' };
      const socket = secure
        ? connectTls({ ...target, servername: LOCAL_HOST, rejectUnauthorized: false })
        : connectPlain(target);
      await once(socket, secure ? 'secureConnect' : 'connect');
      return socket.setNoDelay();
    }),
  );
  const begin = performance.now();
  for (const socket of sockets) {
    let asked = 0;
    // Bytes of the current answer still to come; 0 means that the next piece begins a new answer.
    // This holds because a connection asks again only once its answer is complete.
    let left = 0;
    const next = () => {
      asked = performance.now();
      socket.write(request);
    };
    socket.on('data', piece => {
      // Counts heads and unfinished answers too, whereas `requests` counts only complete ones.
      bytes += piece.length;
      if (left === 0) {
        firstBytes.push(performance.now() - asked);
        left = answerLength(piece);
      }
      // With a head of 250 bytes and a body of 1000, `left` starts at 1250; a first piece of 1250
      // brings it to 0, and the next request goes out at once.
      left -= piece.length;
      if (left > 0) return;
      requests += 1;
      next();
    });
    next();
  }
  await new Promise(resolve => setTimeout(resolve, ROUND_MS));
  // The timer may fire late, so the time that really passed is the divisor.
  const seconds = (performance.now() - begin) / 1000;
  for (const socket of sockets) socket.destroy();
  return {
    requests: requests / seconds,
    megabytes: bytes / 1e6 / seconds,
    firstByteMs: median(firstBytes),
  };
}

/** Head and body, by the first piece of the answer. */
function answerLength(piece: Buffer): number {
  // The whole head must lie in the first piece. Latin-1 makes one character of each byte, so the
  // head's length in characters is also its length in bytes.
  const head = piece.toString('latin1', 0, piece.indexOf('\r\n\r\n') + 4);
  const length = /\r\ncontent-length: (\d+)\r\n/i.exec(head)?.[1];
  if (length === undefined || !head.startsWith('HTTP/1.1 200 ')) {
    throw new Error('The file was not served.');
  }
  return head.length + Number(length);
}
