import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import {
  type AddressInfo,
  createServer as createListener,
  type Server,
  type Socket,
} from 'node:net';
import { codeOf } from '../../../../shared/coded-error.ts';
import { LOOPBACK_ADDRESS } from '../../../../shared/contracts/local-constants.ts';
import { safely } from '../../../../shared/guarded.ts';
import type { ReturnPageKind } from '../../../../shared/texts/return-page-texts.ts';
import { type Clock, systemClock } from '../../../../shared/timers.ts';
import { judge, type Returned, type ReturnRequest } from './judge-return.ts';
import { isOwnCaller } from './own-caller.ts';
import {
  checkReturnOptions,
  DEFAULT_MAX_TARGET_CHARS,
  type LoopbackReturnOptions,
} from './return-options.ts';
import { PAGE_HEADERS, returnPagesFor } from './return-pages.ts';
import { currentShellLanguage, loopbackReturnShell } from './return-shell.ts';

export type ReturnOutcome = Returned | { readonly kind: 'timeout' | 'aborted' | 'failed' };

export type LoopbackReturn = Awaited<ReturnType<typeof openLoopbackReturn>>;

/** Waits on this computer for the one return of a sign-in that the browser makes. */
export async function openLoopbackReturn(
  options: LoopbackReturnOptions,
  clock: Clock = systemClock,
) {
  checkReturnOptions(options);
  const { state, timeoutMs, signal, host = 'localhost', alsoRead = [], againOn = [] } = options;
  const { maxTargetChars = DEFAULT_MAX_TARGET_CHARS, expiredPageMs = 0 } = options;
  const shell = loopbackReturnShell();
  const pages = returnPagesFor(options.language ?? currentShellLanguage(), options.purpose);

  let phase: 'waiting' | 'settled' | 'expired' = 'waiting';
  let refusedCount = 0;
  let closed: Promise<void> | null = null;
  let cancelTimeout = () => {};
  let tell: (outcome: ReturnOutcome) => void = () => {};
  const outcome = new Promise<ReturnOutcome>(resolve => {
    tell = resolve;
  });

  const callers = new Set<Socket>();
  const server = createServer({ ...LIMITS, maxHeaderSize: headLimit(maxTargetChars) }, answer);
  server.on('connection', makeRoom);
  server.on('clientError', (_, socket) => {
    refusedCount += 1;
    socket.destroy();
  });
  server.on('error', () => end('failed'));
  const beside = createListener(caller => void server.emit('connection', caller));
  beside.on('error', () => {});
  await listenAtBoth(server, beside);
  const { address, port } = server.address() as AddressInfo;
  if (address !== LOOPBACK_ADDRESS) {
    await shutDown();
    throw new Error('The sign-in return listener is not limited to the loopback address.');
  }
  const expected = { state, authority: `${host}:${port}`, alsoRead, maxTargetChars };
  cancelTimeout = clock.after(timeoutMs, expire);
  signal?.addEventListener('abort', abort, { once: true });
  if (signal?.aborted) abort();

  function answer(request: IncomingMessage, response: ServerResponse) {
    request.resume();
    const returned = phase === 'waiting' ? judge(asked(request), expected) : null;
    if (returned === null || !isOwnCaller(request.socket)) {
      refusedCount += 1;
      send(response, 400, pages.refused);
      return;
    }
    settle(returned);
    const page = pageFor(returned, againOn);
    response.once('close', () => {
      void shutDown();
      if (page !== 'again') safely(() => shell?.accepted(), undefined);
    });
    send(response, 200, pages[page]);
  }

  /** Silent callers must not keep the browser out: the one that has stood longest gives way. */
  function makeRoom(caller: Socket) {
    callers.add(caller);
    caller.once('close', () => callers.delete(caller));
    const [longest] = callers;
    if (callers.size > MAX_CONNECTIONS) longest?.destroy();
  }

  /** The first outcome stands; whatever comes later changes nothing. */
  function settle(first: ReturnOutcome) {
    if (phase !== 'waiting') return;
    phase = 'settled';
    cancelTimeout();
    signal?.removeEventListener('abort', abort);
    tell(first);
  }

  function end(kind: 'aborted' | 'failed'): Promise<void> {
    settle({ kind });
    return shutDown();
  }

  function abort() {
    void end('aborted');
  }

  function expire() {
    settle({ kind: 'timeout' });
    if (expiredPageMs === 0) {
      void shutDown();
      return;
    }
    phase = 'expired';
    server.unref();
    beside.unref();
    clock.after(expiredPageMs, shutDown);
  }

  function shutDown(): Promise<void> {
    closed ??= new Promise(resolve => {
      beside.close();
      server.close(() => resolve());
      server.closeAllConnections();
    });
    return closed;
  }

  return Object.freeze({
    port,
    redirectUri: `http://${host}:${port}`,
    /** Settles once and never rejects. */
    outcome,
    get refusedCount() {
      return refusedCount;
    },
    // A late return still finds its page; that time ends by itself.
    close: async () => (phase === 'expired' ? undefined : end('aborted')),
  });
}

const MAX_CONNECTIONS = 16;
const PORT_TRIES = 20;
const LIMITS = {
  headersTimeout: 10_000,
  requestTimeout: 15_000,
  /** How often the two above are looked at. */
  connectionsCheckingInterval: 1_000,
  keepAliveTimeout: 1,
  // Judged here, so that the browser gets a page.
  requireHostHeader: false,
};

/**
 * At one port of both addresses that are this computer's own: a browser looks for `localhost` at the
 * newer one first, where somebody else could wait for the code.
 */
async function listenAtBoth(server: Server, beside: Server, tries = PORT_TRIES): Promise<void> {
  server.listen({ host: LOOPBACK_ADDRESS, port: 0, exclusive: true });
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  try {
    beside.listen({ host: '::1', port, exclusive: true });
    await once(beside, 'listening');
  } catch (error) {
    // A computer without the newer addresses has nobody there either.
    if (codeOf(error, '') !== 'EADDRINUSE') return;
    server.close();
    if (tries === 1) throw error;
    await once(server, 'close');
    await listenAtBoth(server, beside, tries - 1);
  }
}

/** Bytes of a request's head: beside a longer target, the headers need their room. */
function headLimit(maxTargetChars: number): number | undefined {
  const more = maxTargetChars > DEFAULT_MAX_TARGET_CHARS;
  return more ? maxTargetChars + DEFAULT_MAX_TARGET_CHARS : undefined;
}

function asked({ method, url, rawHeaders }: IncomingMessage): ReturnRequest {
  return { method, target: url ?? '', headers: rawHeaders };
}

function pageFor(returned: Returned, againOn: readonly string[]): ReturnPageKind {
  if (returned.kind === 'code') return 'accepted';
  return againOn.includes(returned.error) ? 'again' : 'unfinished';
}

function send(response: ServerResponse, status: number, page: Uint8Array) {
  response.writeHead(status, { ...PAGE_HEADERS, 'Content-Length': page.length });
  response.end(page);
}
