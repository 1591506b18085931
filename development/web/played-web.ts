import { X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { createServer as createProxy, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import { spkiPinOf } from '../../src/main/local/vault/certificate/installation-certificate.ts';
import { LOOPBACK_ADDRESS } from '../../src/shared/contracts/local-constants.ts';
import { freshCertificate } from '../certificate.ts';
import { openSites, SILENT_HOST, UNTRUSTED_HOST } from './sites.ts';

export type PlayedWeb = Awaited<ReturnType<typeof openPlayedWeb>>;

/** A small web of its own on this computer, with sites of every kind that a browser meets. */
export async function openPlayedWeb() {
  const sites = openSites();
  const answer = (request: IncomingMessage, response: ServerResponse) => {
    const url = new URL(request.url ?? '/', `https://${request.headers.host}`);
    const site = sites[url.hostname];
    Promise.resolve(site?.({ request, response, url })).catch(() => response.destroy());
  };
  const certificate = freshCertificate();
  const trusted = createServer(certificate, answer);
  const untrusted = createServer(freshCertificate(), answer);

  const open = new Set<Socket>();
  const proxy = createProxy((_, response) => response.writeHead(403).end());
  proxy.on('connect', ({ url }: IncomingMessage, socket: Socket, head: Buffer) => {
    open.add(socket);
    socket.on('error', () => socket.destroy()).on('close', () => open.delete(socket));
    const host = url?.replace(/:443$/, '') ?? '';
    if (host === SILENT_HOST) return;
    if (!Object.hasOwn(sites, host)) {
      socket.end('HTTP/1.1 502 Unknown Name\r\n\r\n');
      return;
    }
    socket.write('HTTP/1.1 200 Connection Established\r\n\r\n');
    if (head.length > 0) socket.unshift(head);
    (host === UNTRUSTED_HOST ? untrusted : trusted).emit('connection', socket);
  });
  proxy.listen(0, LOOPBACK_ADDRESS);
  await once(proxy, 'listening');

  return Object.freeze({
    /** As a computer's own proxy it leads each name to its site, and no other name anywhere. */
    proxy: `http://${LOOPBACK_ADDRESS}:${(proxy.address() as AddressInfo).port}`,
    /** By this the browser trusts the sites, for which no authority vouches. */
    pin: spkiPinOf(new X509Certificate(certificate.cert).publicKey),
    async close() {
      proxy.close();
      for (const socket of open) socket.destroy();
    },
  });
}
