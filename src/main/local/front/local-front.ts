import { once } from 'node:events';
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { createSecureContext, type SecureContext } from 'node:tls';
import { clientConnections, cut } from '../../../shared/client-connections.ts';
import {
  LOCAL_HOST,
  LOOPBACK_ADDRESS,
  requireRequestSecret,
  secretHeaderValue,
} from '../../../shared/contracts/local-constants.ts';
import { singleFlight } from '../../../shared/queues.ts';
import { LocalShellError } from '../vault/shell-error.ts';
import { forwardRequest, forwardUpgrade } from './forward-request.ts';
import { answerWith, type FixedAnswer, REFUSAL, UNAVAILABLE } from './front-answers.ts';
import { frontCounters } from './front-counters.ts';
import { createSecretMatcher, gateRequest, type SecretMatcher } from './front-gate.ts';
import { frontPrograms } from './front-programs.ts';
import { type FrontRoute, normalizeRoutes, routeFor } from './front-routes.ts';
import { createFrontServer } from './front-server.ts';
import { type FetchedAnswer, type OwnRequest, ownRequests } from './own-requests.ts';

interface FrontMaterial {
  readonly certificatePem: string;
  readonly privateKeyPem: string;
  /** Made anew in every run; the page session sends its text with each request. */
  readonly requestSecret: Uint8Array;
}

export interface LocalFrontOptions {
  readonly routes: readonly FrontRoute[];
  /** How many connections may stand that have not yet shown the secret. */
  readonly maxUnprovenConnections?: number | undefined;
  readonly upstreamIdleMs?: number | undefined;
  readonly handshakeTimeoutMs?: number | undefined;
  readonly headersTimeoutMs?: number | undefined;
}

/**
 * The one door to the workspace's programs: TLS on the loopback address, for the page session
 * alone. It begins locked, and serves nothing until it is open and unlocked.
 */
export type LocalFront = ReturnType<typeof createLocalFront>;

/** Far below the programs' own idle time, so that the front is always the first to let go. */
const FRONT_UPSTREAM_IDLE_MS = 4000;

export function createLocalFront({
  routes: routeTable,
  maxUnprovenConnections = 64,
  upstreamIdleMs = FRONT_UPSTREAM_IDLE_MS,
  handshakeTimeoutMs = 5000,
  headersTimeoutMs = 20_000,
}: LocalFrontOptions) {
  const routes = normalizeRoutes(routeTable);
  const { tell, read: counters } = frontCounters();
  const programs = frontPrograms(Math.max(1, upstreamIdleMs));
  const clients = clientConnections(Math.max(1, maxUnprovenConnections), () =>
    tell('unproven-let-go'),
  );
  const joined = new Set<Socket>();
  const answers = new Map<string, RequestListener>();
  const own = ownRequests();

  let secureContext: SecureContext | null = null;
  let secretMatches: SecretMatcher | null = null;
  let locked = true;
  let stopped: Promise<void> | null = null;
  let port = 0;

  const server = createFrontServer({
    handshakeTimeoutMs,
    headersTimeoutMs,
    clients,
    tell,
    contextFor: servername => (servername === LOCAL_HOST ? secureContext : null),
    serve,
  });
  server.on('upgrade', serveUpgrade);
  server.on('connect', serveUpgrade);

  function serve(request: IncomingMessage, response: ServerResponse, waits: boolean) {
    const admitted = admit(request, false, name => answers.get(name) ?? programs.get(name));
    if ('status' in admitted) {
      answerWith(response, admitted);
      return;
    }
    if (waits) response.writeContinue();
    if (typeof admitted === 'function') {
      admitted(request, response);
      return;
    }
    forwardRequest(request, response, admitted, () => tell(`failed:${admitted.name}`));
  }

  function serveUpgrade(request: IncomingMessage, _: unknown, head: Buffer) {
    // The HTTP server lets go of the socket here: a page that resets it must not end the program.
    request.socket.on('error', () => request.socket.destroy());
    const admitted = admit(request, true, programs.get);
    if ('status' in admitted) {
      request.socket.end(admitted.bytes);
      return;
    }
    forwardUpgrade(request, head, admitted, {
      joined,
      mayJoin: () => !locked && !stopped,
      onFailed: () => tell(`failed:${admitted.name}`),
    });
  }

  /** Whoever answers the request, or what it is answered in their stead. */
  function admit<Answerer extends object>(
    request: IncomingMessage,
    upgrade: boolean,
    answererOf: (name: string) => Answerer | undefined,
  ): Answerer | FixedAnswer {
    const verdict = judge(request, upgrade);
    if (!verdict.pass) {
      tell(`refused:${verdict.reason}`);
      return REFUSAL;
    }
    clients.prove(request.socket);
    if (locked) {
      tell('refused:locked');
      return REFUSAL;
    }
    const { upstream } = verdict.route;
    const answerer = answererOf(upstream);
    if (answerer !== undefined) return answerer;
    tell(`unavailable:${upstream}`);
    return UNAVAILABLE;
  }

  function judge({ method, url, rawHeaders, socket }: IncomingMessage, upgrade: boolean) {
    if (secretMatches === null) return { pass: false, reason: 'secret' } as const;
    const { remoteAddress } = socket;
    const servername = servernameOf(socket);
    const input = { method, target: url ?? '', rawHeaders, remoteAddress, servername, upgrade };
    return gateRequest(input, secretMatches, routes);
  }

  async function fetch(request: OwnRequest): Promise<FetchedAnswer> {
    const route = routeFor(routes, request.target);
    const program = route && !locked ? programs.get(route.upstream) : undefined;
    if (!program) throw new Error('No program takes this request now.');
    return own.fetch(program, request);
  }

  function cutAll() {
    clients.cutAll();
    own.cutAll();
    for (const program of joined) cut(program);
  }

  const listen = singleFlight(async () => {
    if (!stopped && !server.listening) {
      server.listen({ host: LOOPBACK_ADDRESS, port: 0, exclusive: true });
      await once(server, 'listening');
    }
    // It may have been closed before it was bound.
    if (stopped) {
      server.close();
      throw new LocalShellError('LOCAL_SUPERVISOR_STOPPED');
    }
    const address = server.address();
    if (address === null || typeof address === 'string' || address.address !== LOOPBACK_ADDRESS) {
      await close();
      throw new LocalShellError('LOCAL_FRONT_NOT_LOOPBACK');
    }
    port = address.port;
    return port;
  });

  function close(): Promise<void> {
    secureContext = null;
    secretMatches = null;
    stopped ??= new Promise(resolve => server.close(() => resolve()));
    cutAll();
    programs.clear();
    return stopped;
  }

  return Object.freeze({
    /** Binds a free port of 127.0.0.1 and answers it. */
    listen,
    /** Takes the certificate and the request secret; each call replaces both. */
    open({ certificatePem, privateKeyPem, requestSecret }: FrontMaterial) {
      if (stopped) throw new LocalShellError('LOCAL_SUPERVISOR_STOPPED');
      requireRequestSecret(requestSecret);
      secureContext = createSecureContext({
        cert: certificatePem,
        key: privateKeyPem,
        minVersion: 'TLSv1.3',
      });
      secretMatches = createSecretMatcher(secretHeaderValue(requestSecret));
    },
    /** Names the program's port and hop secret; null takes the program away. */
    setUpstream: programs.set,
    /** The main side itself answers what would go to the program of this name. */
    setAnswer: (name: string, answer: RequestListener) => void answers.set(name, answer),
    /** Asks a program as the main side itself; it rejects without an answer, and while locked. */
    fetch,
    /** A lock is in force, and every connection cut, when the call returns. */
    setLocked(next: boolean) {
      locked = next;
      if (locked) cutAll();
    },
    /** Final; later calls share the same end. */
    close,
    counters,
    get port() {
      return port;
    },
    get isOpen() {
      return secureContext !== null;
    },
    get isLocked() {
      return locked;
    },
  });
}

function servernameOf(socket: object): string | undefined {
  const name = 'servername' in socket ? socket.servername : undefined;
  return typeof name === 'string' ? name : undefined;
}
