import { once } from 'node:events';
import { request as ask } from 'node:http';
import type { Socket } from 'node:net';
import type { SystemProxy } from '../protocol/records.ts';
import { connectToFirst, type Patience } from './connect-to-first.ts';
import { authorityOf, type Destination } from './destination.ts';

/** Lets the proxy find the name and connect: which address that is stays its own affair. */
export async function connectThroughProxy(
  proxy: SystemProxy,
  to: Destination,
  patience: Patience,
): Promise<Socket> {
  const { signal } = patience;
  const socket = await connectToFirst([proxy.host], proxy.port, patience);
  const giveUp = () => socket.destroy();
  signal?.addEventListener('abort', giveUp);
  try {
    await (proxy.kind === 'http' ? askHttp : askSocks)(socket, proxy, to);
    return socket;
  } catch (error) {
    giveUp();
    throw error;
  } finally {
    signal?.removeEventListener('abort', giveUp);
  }
}

async function askHttp(socket: Socket, proxy: SystemProxy, to: Destination): Promise<void> {
  const path = authorityOf(to);
  const login = proxy.user === '' ? {} : { 'proxy-authorization': shownLogin(proxy) };
  const request = ask({
    createConnection: () => socket,
    method: 'CONNECT',
    path,
    headers: { host: path, ...login },
  });
  request.end();
  const [{ statusCode }, , head] = await once(request, 'connect');
  if (statusCode < 200 || statusCode > 299) throw new Error(`The proxy answered ${statusCode}.`);
  if (head.length > 0) socket.unshift(head);
}

/** The client itself gives up after half a minute. */
async function askSocks(
  socket: Socket,
  { host, port, user, password }: SystemProxy,
  destination: Destination,
): Promise<void> {
  // Loaded only for those who have such a proxy: it takes as much memory as much of the program.
  const { SocksClient } = await import('socks');
  await SocksClient.createConnection({
    existing_socket: socket,
    proxy: { host, port, type: 5, ...(user !== '' && { userId: user, password }) },
    command: 'connect',
    destination,
  });
}

/** What a client shows its proxy, in the header `Proxy-Authorization`. */
export function shownLogin({ user, password }: Pick<SystemProxy, 'user' | 'password'>): string {
  return `Basic ${Buffer.from(`${user}:${password}`).toString('base64')}`;
}
