import { randomBytes } from 'node:crypto';
import type { EventEmitter } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { cut } from '../../shared/client-connections.ts';
import { joinSockets } from '../../shared/join-sockets.ts';
import { loopbackHttp } from '../../shared/loopback-http.ts';
import { shownLogin } from './connect-through-proxy.ts';
import { type Destination, destinationOf } from './destination.ts';
import { forwardPlainRequest } from './forward-plain-request.ts';
import type { ConnectionRules, Network } from './network.ts';
import { silentConnections } from './silent-connections.ts';

/**
 * The proxy through which the web engine sends all that its sessions ask of the net. The engine
 * itself tells nobody which address answers, so that address is judged here, before anything is sent.
 */
export type SessionProxy = ReturnType<typeof createSessionProxy>;

export interface SessionRules extends Pick<ConnectionRules, 'usesProxy' | 'admits'> {
  /** Nothing of it goes out for now. */
  readonly isOffline?: boolean;
}

/**
 * The engine shows its login only after it was asked for it, and gives a WebSocket up that is asked:
 * so each session asks for this address first of all. No port answers, which leads it past them all.
 */
const GREETING = 'greeting.invalid:443';
/**
 * The engine holds no more than 32 connections of a session to one port: all else would wait there
 * until a stream ends. So a port that has many resets the next, with which the engine goes on to the
 * port after it.
 */
const PORTS = 8;
const MOST_TUNNELS = 24;
/** What every encrypted connection begins with. */
const TLS_HANDSHAKE = 22;

export function createSessionProxy(network: Network) {
  const sessions = new Map<string, () => SessionRules>();
  const ports = Array.from({ length: PORTS }, (_, place) =>
    proxyPort(network, sessions, place === PORTS - 1),
  );
  return Object.freeze({
    /** Its ports on the loopback address, for the engine to try in this order. */
    open: () => Promise.all(ports.map(port => port.open())),
    /** Whoever shows the login follows these rules, which are read anew for every connection. */
    admit(rules: () => SessionRules) {
      const user = `session-${sessions.size}`;
      const login = { user, password: randomBytes(32).toString('base64url') };
      const shown = shownLogin(login);
      sessions.set(shown, rules);
      return Object.freeze({
        login: Object.freeze({ ...login, greeting: `https://${GREETING}/` }),
        /** Ends all that it has open. */
        cut() {
          for (const port of ports) port.cut(shown);
        },
      });
    },
  });
}

/** One of its ports; the sessions stand by the login that they show. */
function proxyPort(
  network: Network,
  sessions: ReadonlyMap<string, () => SessionRules>,
  isLast: boolean,
) {
  const mostTunnels = isLast ? Number.POSITIVE_INFINITY : MOST_TUNNELS;
  const silent = silentConnections();
  /** Of each session, by its login. */
  const clients = new Map<string, Set<Socket>>();
  const { server, open, prove } = loopbackHttp((request, response) => {
    const rules = rulesOf(request);
    if (rules !== null) {
      remember(request, request.socket);
      void answerPlain(request, response, rules);
    } else {
      response.writeHead(407, { 'Proxy-Authenticate': CHALLENGE, Connection: 'close' }).end();
    }
  });
  server.on('connect', (request: IncomingMessage, client: Socket, head: Buffer) => {
    // The HTTP server lets go of the socket here: a reset must not end the program.
    client.on('error', () => client.destroy());
    // The engine ends its side only when it wants no more of the other either.
    client.allowHalfOpen = false;
    const rules = rulesOf(request);
    if (rules === null) endWith(client, LOGIN_WANTED);
    else if (request.url === GREETING) cut(client);
    else if (rules.isOffline) endWith(client, REFUSED);
    else if (!takesTunnel(request, client)) cut(client);
    else void openTunnel(request, client, head, rules);
  });

  function rulesOf(request: IncomingMessage): SessionRules | null {
    const rules = sessions.get(loginOf(request));
    if (rules === undefined) return null;
    prove(request);
    return rules();
  }

  /** False: the session has many here already. */
  function takesTunnel(request: IncomingMessage, client: Socket): boolean {
    if ((clients.get(loginOf(request))?.size ?? 0) >= mostTunnels) return false;
    remember(request, client);
    return true;
  }

  function remember(request: IncomingMessage, client: Socket) {
    const open = clients.get(loginOf(request)) ?? new Set();
    if (open.has(client)) return;
    clients.set(loginOf(request), open.add(client));
    client.once('close', () => open.delete(client));
    if (isLast) silent.makeRoom(open);
  }

  /** For `https:`, `wss:` and `ws:`, which cannot be told apart yet. */
  async function openTunnel(
    { url }: IncomingMessage,
    client: Socket,
    head: Buffer,
    rules: SessionRules,
  ) {
    try {
      const signal = untilClosed(client);
      const to = placeOf(`http://${url}`);
      const { socket, proxied } = await network.connect(to, { ...rules, signal });
      client.write('HTTP/1.1 200 Connection established\r\n\r\n');
      if (head.length > 0) client.unshift(head);
      (proxied ? joinEncrypted : joinSockets)(client, socket);
    } catch {
      endWith(client, REFUSED);
    }
  }

  async function answerPlain(
    request: IncomingMessage,
    response: ServerResponse,
    rules: SessionRules,
  ) {
    const { url = '' } = request;
    try {
      if (rules.isOffline) throw new Error('The session is offline.');
      const site = await connectPlainly(url, rules, untilClosed(response));
      forwardPlainRequest(request, response, site);
    } catch {
      // Any answer would pass for the site's own.
      response.destroy();
    }
  }

  async function connectPlainly(url: string, rules: SessionRules, signal: AbortSignal) {
    const to = placeOf(url);
    if (rules.usesProxy !== false && (await network.proxyFor(url)) !== null) {
      throw new Error("The computer's own proxy would read and could change all that is said.");
    }
    return (await network.connect(to, { ...rules, usesProxy: false, signal })).socket;
  }

  return Object.freeze({
    async open() {
      const port = await open();
      server.unref();
      return port;
    },
    cut(login: string) {
      for (const client of clients.get(login) ?? []) cut(client);
    },
  });
}

function loginOf({ headers }: IncomingMessage): string {
  return headers['proxy-authorization'] ?? '';
}

/** Through the computer's own proxy, which hears nothing that it could read. */
function joinEncrypted(client: Socket, proxy: Socket): void {
  client.once('data', first => {
    if (first[0] === TLS_HANDSHAKE) return;
    proxy.destroy();
    client.destroy();
  });
  joinSockets(client, proxy);
}

/** Throws for what is no plain address. */
function placeOf(url: string): Destination {
  const address = new URL(url);
  if (address.protocol !== 'http:') throw new TypeError('Only plain addresses are asked for here.');
  return destinationOf(address);
}

function untilClosed(client: EventEmitter): AbortSignal {
  const over = new AbortController();
  client.once('close', () => over.abort());
  return over.signal;
}

/** Waits for nothing more that the client may say. */
function endWith(client: Socket, answer: string): void {
  client.write(answer);
  client.destroySoon();
}

const CHALLENGE = 'Basic realm="session"';
const END = 'Connection: close\r\nContent-Length: 0\r\n\r\n';
const LOGIN_WANTED = `HTTP/1.1 407 Login Wanted\r\nProxy-Authenticate: ${CHALLENGE}\r\n${END}`;
const REFUSED = `HTTP/1.1 403 Forbidden\r\n${END}`;
