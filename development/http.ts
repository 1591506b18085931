import { once } from 'node:events';
import {
  createServer,
  type IncomingMessage,
  type RequestListener,
  type ServerResponse,
} from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { LOOPBACK_ADDRESS } from '../src/shared/contracts/local-constants.ts';
import type { Certificate } from './certificate.ts';

/** A played service, at a port of its own. */
export interface Serving {
  readonly origin: string;
  /** Also cuts what it has kept waiting. */
  close(): Promise<void>;
}

export async function serve(
  listener: RequestListener,
  port = 0,
  /** With one the service speaks HTTPS. */
  certificate?: Certificate,
): Promise<Serving> {
  const server = certificate ? createSecureServer(certificate, listener) : createServer(listener);
  server.listen(port, LOOPBACK_ADDRESS);
  await once(server, 'listening');
  return Object.freeze({
    origin: `${certificate ? 'https' : 'http'}://${LOOPBACK_ADDRESS}:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise<void>(resolve => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  });
}

/** The token of an authorization of this scheme, or the empty text. */
export function tokenOf({ headers }: IncomingMessage, scheme: 'Bearer' | 'DPoP'): string {
  const [given, token = ''] = (headers.authorization ?? '').split(' ');
  return given === scheme ? token : '';
}

export function writeJson(response: ServerResponse, status: number, body: object) {
  const text = JSON.stringify(body);
  response.writeHead(status, {
    'content-type': 'application/json; charset=utf-8',
    'content-length': Buffer.byteLength(text),
    'cache-control': 'no-store',
  });
  response.end(text);
}

/** Goes on for as long as anybody listens. */
export function writeEndlessly(response: ServerResponse) {
  const goOn = () => {
    while (response.write(' '.repeat(65_536)));
  };
  response.on('drain', goOn);
  goOn();
}
