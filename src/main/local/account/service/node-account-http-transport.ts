/*
 * Sends one HTTP or HTTPS request over a connection of its own and resolves with an answer or a
 * failure. The address is checked against the allowed origins first; then exchange ties the timer,
 * the caller's signal, the socket and the answer's stream to one settle function. Several of these
 * may report on the same request, and the first to do so decides, because a promise resolves only
 * once. Each failure also says whether the request may already have left.
 */
import http, { type ClientRequest, type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { Socket } from 'node:net';
import { createSecureContext, rootCertificates, type SecureContext } from 'node:tls';
import type { Network } from '../../../../platform/network/network.ts';
import { newConnection, type TlsTrust } from '../../../../platform/network/new-connection.ts';
import { codeOf } from '../../../../shared/coded-error.ts';
import { isSafeTransport } from '../../../../shared/service-origin.ts';
import { systemClock } from '../../../../shared/timers.ts';
import type {
  AccountHttpTransport,
  TransportFailureReason,
  TransportOutcome,
  TransportRequest,
} from './account-http.ts';

interface AccountHttpTransportOptions {
  /**
   * Compared as exact text with URL.origin, so an entry with a trailing slash, or with :443 on
   * https, matches nothing.
   */
  readonly allowedOrigins: readonly string[];
  readonly network: Pick<Network, 'connect'>;
  /** Stamps the answers. */
  readonly now?: (() => number) | undefined;
  /** By default the public roots that come with the program, whatever the computer trusts. */
  readonly trustedRoots?: readonly string[] | undefined;
}

/** A new connection for each request; a redirect is an answer like any other. */
export function nodeAccountHttpTransport({
  allowedOrigins,
  network,
  now = systemClock.now,
  trustedRoots,
}: AccountHttpTransportOptions): AccountHttpTransport {
  // Roots that are passed in are read here, once for each transport; PUBLIC_TRUST puts that off
  // until its getter is used.
  const trust = trustedRoots ? { secureContext: trusting(trustedRoots) } : PUBLIC_TRUST;
  return Object.freeze({
    send(request: TransportRequest) {
      const address = allowedAddress(request.url, allowedOrigins);
      if (address === null) return Promise.resolve(failed('address-not-allowed', false));
      // A signal that was aborted earlier fires no further event, so the listener in exchange
      // would not notice it.
      if (request.signal?.aborted) return Promise.resolve(failed('aborted', false));
      return exchange(request, address, now, signal =>
        newConnection(network, address, trust, { signal }),
      );
    },
  });
}

/** Reading all public roots holds everything up for a moment, so it is done once, and only in need. */
const PUBLIC_TRUST: TlsTrust = Object.freeze({
  get secureContext() {
    // Freezing the object neither runs the getter nor lets it store a result there, hence the
    // variable outside.
    publicRoots ??= trusting(rootCertificates);
    return publicRoots;
  },
});
let publicRoots: SecureContext | undefined;

function trusting(roots: readonly string[]): SecureContext {
  return createSecureContext({ ca: [...roots], minVersion: 'TLSv1.2' });
}

function allowedAddress(url: string, allowedOrigins: readonly string[]): URL | null {
  if (!URL.canParse(url)) return null;
  const address = new URL(url);
  const { origin, username, password, hash } = address;
  // Node would turn a user name and password in the address into an authorization header, and a
  // fragment is not sent at all; an address with any of these is refused, not trimmed.
  const plain = username === '' && password === '' && hash === '';
  const allowed = allowedOrigins.includes(origin) && isSafeTransport(address, true);
  return allowed && plain ? address : null;
}

function exchange(
  { method, headers, body, maxAnswerBytes, timeoutMs, signal }: TransportRequest,
  address: URL,
  now: () => number,
  connect: (signal: AbortSignal) => Promise<Socket>,
): Promise<TransportOutcome> {
  return new Promise(resolve => {
    let sent = false;
    let request: ClientRequest | null = null;
    const over = new AbortController();
    const fail = (reason: TransportFailureReason) => settle(failed(reason, sent));
    const lost = () => fail(sent ? 'connection-lost' : 'connect-failed');
    const abort = () => fail('aborted');
    const cancelTimer = systemClock.after(timeoutMs, () => fail('timeout'));
    signal?.addEventListener('abort', abort, { once: true });

    // Resolves before it tears down: ending the connection can raise further error and close
    // events that lead back here, and by then the outcome stands. The request is still null if
    // building it failed.
    function settle(outcome: TransportOutcome) {
      cancelTimer();
      signal?.removeEventListener('abort', abort);
      resolve(outcome);
      over.abort();
      request?.destroy();
    }

    function receive(answer: IncomingMessage) {
      const { statusCode = 0, headersDistinct } = answer;
      const declared = headersDistinct['content-length'] ?? [];
      // An answer without a declared length passes, since every() holds for an empty list, and is
      // then measured as it arrives. With a limit of 512, a declared 600 is refused before its
      // body is read.
      if (!declared.every(length => /^\d{1,12}$/.test(length) && Number(length) <= maxAnswerBytes))
        return fail('answer-too-large');
      const chunks: Uint8Array[] = [];
      let size = 0;
      answer.on('data', (chunk: Uint8Array) => {
        size += chunk.length;
        if (size > maxAnswerBytes) return fail('answer-too-large');
        chunks.push(chunk);
      });
      answer.on('end', () => {
        const received = Buffer.concat(chunks);
        settle({
          kind: 'answer',
          status: statusCode,
          headers: headersDistinct,
          body: received,
          receivedAtMs: now(),
        });
      });
      answer.on('error', lost);
      // Close also follows a complete answer, but end has settled it by then; an answer that is
      // cut short gets its failure here.
      answer.on('close', lost);
    }

    const secure = address.protocol === 'https:';
    try {
      request = (secure ? https : http).request(address, {
        method,
        headers: {
          ...headers,
          connection: 'close',
          ...(body && { 'content-length': String(body.length) }),
        },
        // Without an agent it would take 80 for both, and say so to the server.
        defaultPort: secure ? 443 : 80,
        // The socket is not there yet, so null is returned and the callback hands it over later. A
        // failed connection goes straight to lost. Giving this function without an agent also
        // keeps Node's shared agent, and its reused sockets, out of it.
        createConnection(_, connected) {
          connect(over.signal).then(socket => connected(null, socket), lost);
          return null;
        },
      });
    } catch {
      // A header that no request can carry.
      return fail('connect-failed');
    }
    request.on('socket', socket => {
      // Over TLS the request counts as sent from the end of the handshake, on a plain connection
      // as soon as it has its socket. From then on a loss is reported as connection-lost instead
      // of connect-failed.
      if (secure) socket.once('secureConnect', () => (sent = true));
      else sent = true;
    });
    request.on('response', receive);
    request.on('error', error =>
      // The parser refuses a length that is no number before anyone can look at it.
      codeOf(error, null) === 'HPE_INVALID_CONTENT_LENGTH' ? fail('answer-too-large') : lost(),
    );
    // Covers a request that closes with neither an error nor an answer, which would otherwise wait
    // for the timeout.
    request.on('close', lost);
    request.end(body);
  });
}

function failed(reason: TransportFailureReason, sent: boolean): TransportOutcome {
  return { kind: 'failed', reason, sent };
}
