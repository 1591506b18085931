/*
 * Runs a small HTTP proxy on a free port of this computer for one test. A CONNECT request is
 * noted, answered with 200 and joined to a local socket, so encrypted traffic passes through it
 * untouched.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { onTestFinished } from 'vitest';
import { shownLogin } from '../../src/platform/network/connect-through-proxy.ts';
import { joinSockets } from '../../src/shared/join-sockets.ts';

/** The computer's own proxy, which notes where it is asked to go; every name leads it to this computer. */
export async function systemProxy() {
  const asked: string[] = [];
  const server = createServer((_, response) => response.end()).on(
    'connect',
    ({ url, headers }, client) => {
      // An entry is the target, a space and the login header; without a header it ends in the word
      // `undefined`.
      asked.push(`${url} ${headers['proxy-authorization']}`);
      // Only the port counts: `mail.test:8443` leads to port 8443 on 127.0.0.1.
      const port = Number(url?.split(':')[1]);
      const site = connect({ port, host: '127.0.0.1' }).on('error', () => {});
      client.write('HTTP/1.1 200 OK\r\n\r\n');
      joinSockets(client as never, site);
    },
  );
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  const login = { user: 'me', password: 'p w' };
  const proxy = { kind: 'http', host: '127.0.0.1', port, ...login } as const;
  return { asked, proxy, shown: shownLogin(login) };
}
