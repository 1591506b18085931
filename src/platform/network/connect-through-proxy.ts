import { request as ask } from 'node:http';
import type { Socket } from 'node:net';
import { SocksClient } from 'socks';
import type { SystemProxy } from '../protocol.ts';
import { authorityOf, type Destination } from './destination.ts';
import { shownLogin } from './proxy-login.ts';

/** Lets the proxy find the name and connect: which address that is stays its own affair. */
export async function connectThroughProxy(
  proxy: SystemProxy,
  to: Destination,
  signal: AbortSignal | undefined,
): Promise<Socket> {
  const socket = await (proxy.kind === 'http'
    ? throughHttp(proxy, to, signal)
    : throughSocks(proxy, to));
  // It stays for the socket's whole life: a failure is always followed by the close.
  socket.on('error', () => {});
  if (!signal?.aborted) return socket;
  socket.destroy();
  throw new Error('Nobody waits for the connection any more.');
}

function throughHttp(
  proxy: SystemProxy,
  to: Destination,
  signal: AbortSignal | undefined,
): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const { host, port } = proxy;
    const path = authorityOf(to);
    const login = proxy.user === '' ? {} : { 'proxy-authorization': shownLogin(proxy) };
    const headers = { host: path, ...login };
    const request = ask({ host, port, method: 'CONNECT', path, headers, agent: false, signal });
    request.on('connect', ({ statusCode = 0 }, socket, head) => {
      if (statusCode < 200 || statusCode > 299) {
        socket.destroy();
        reject(new Error(`The proxy answered ${statusCode}.`));
        return;
      }
      if (head.length > 0) socket.unshift(head);
      resolve(socket);
    });
    request.on('error', reject);
    request.end();
  });
}

/** The client itself gives up after half a minute. */
async function throughSocks(
  { host, port, user, password }: SystemProxy,
  { host: name, port: at }: Destination,
): Promise<Socket> {
  const { socket } = await SocksClient.createConnection({
    proxy: { host, port, type: 5, ...(user !== '' && { userId: user, password }) },
    command: 'connect',
    destination: { host: name, port: at },
    set_tcp_nodelay: true,
  });
  return socket;
}
