import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { Socket } from 'node:net';
import type { SecureContext } from 'node:tls';
import type { ClientConnections } from '../../../shared/client-connections.ts';
import { codeOf } from '../../../shared/coded-error.ts';
import { BAD_REQUEST } from './front-answers.ts';
import type { FrontCounters } from './front-counters.ts';
import { isLoopbackPeer } from './front-gate.ts';

interface FrontServerPorts {
  readonly handshakeTimeoutMs: number;
  readonly headersTimeoutMs: number;
  readonly clients: ClientConnections;
  readonly tell: FrontCounters['tell'];
  /** The certificate for the name a client asks for; without one there is no handshake. */
  contextFor(servername: string): SecureContext | null;
  /** `waits`: the client sends its body only when it is told to. */
  serve(request: IncomingMessage, response: ServerResponse, waits: boolean): void;
}

/** The TLS server with its limits, and what becomes of connections that bring no request. */
export function createFrontServer({
  handshakeTimeoutMs,
  headersTimeoutMs,
  clients,
  tell,
  contextFor,
  serve,
}: FrontServerPorts): Server {
  const server = createServer({
    minVersion: 'TLSv1.3',
    ALPNProtocols: ['http/1.1'],
    handshakeTimeout: handshakeTimeoutMs,
    headersTimeout: headersTimeoutMs,
    // A long upload is never cut.
    requestTimeout: 0,
    keepAliveTimeout: 5000,
    connectionsCheckingInterval: Math.min(1000, headersTimeoutMs),
    // The gate judges a missing one, with the same refusal as for everything else.
    requireHostHeader: false,
    insecureHTTPParser: false,
    noDelay: true,
    SNICallback(servername, answer) {
      const context = contextFor(servername);
      if (context === null) answer(new Error('No certificate for this name.'));
      else answer(null, context);
    },
  });
  server.maxConnections = 512;
  // No limit but their size: the runtime leaves out what is beyond, and the gate must see it all.
  server.maxHeadersCount = 0;

  server.on('connection', (socket: Socket) => {
    if (isLoopbackPeer(socket.remoteAddress)) clients.admit(socket);
    else socket.destroy();
  });
  server.on('secureConnection', clients.holdBack);
  // The runtime's own listener would tell it once more, as a failure of HTTP.
  server.removeAllListeners('tlsClientError');
  server.on('tlsClientError', (error, socket) => {
    // The browser engine ends its own first handshake, before the page session judges the certificate.
    const isBrowserEngine = codeOf(error, '') === 'ERR_SSL_SSLV3_ALERT_CERTIFICATE_UNKNOWN';
    if (!isBrowserEngine) tell('tls-refused');
    socket.destroy();
  });
  const answers = new WeakMap<object, ServerResponse>();
  const take = (request: IncomingMessage, response: ServerResponse, waits = false) => {
    if (response.socket === null) {
      // Sent ahead of the last answer: until it can be answered itself, it goes no further.
      response.once('socket', () => take(request, response, waits));
      return;
    }
    answers.set(response.socket, response);
    serve(request, response, waits);
  };
  server.on('request', take);
  // Without these two the runtime itself would answer before the gate has judged.
  server.on('checkExpectation', take);
  server.on('checkContinue', (request, response) => take(request, response, true));
  server.on('clientError', (error, socket) => {
    const code = codeOf(error, '');
    const isUnreadable = code.startsWith('HPE_');
    const isIdle = code === 'ERR_HTTP_REQUEST_TIMEOUT' && socket.writable;
    tell(isUnreadable ? 'client-error' : isIdle ? 'idle-let-go' : 'let-go');
    const answer = answers.get(socket);
    // In the midst of an answer these bytes would pass for a part of it.
    const isAnswering = answer?.headersSent === true && !answer.writableFinished;
    if (isUnreadable && socket.writable && !isAnswering) socket.end(BAD_REQUEST.bytes);
    else socket.destroy();
  });
  // A connection that the system could not hand over must not end the program.
  server.on('error', () => {});
  return server;
}
