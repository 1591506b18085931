import { isIP, type Socket } from 'node:net';
import { type ConnectionOptions, connect } from 'node:tls';
import { destinationOf } from './destination.ts';
import type { ConnectionRules, Network } from './network.ts';

/** Whom a request trusts; the public authorities when absent. */
export type TlsTrust = Pick<ConnectionOptions, 'ca' | 'checkServerIdentity' | 'secureContext'>;

/**
 * For one request to this address. With `https:` it is encrypted to the site itself, also within a
 * proxy's tunnel; that handshake may still fail.
 */
export async function newConnection(
  network: Pick<Network, 'connect'>,
  address: URL,
  tls: TlsTrust,
  rules: ConnectionRules,
): Promise<Socket> {
  const to = destinationOf(address);
  const { socket } = await network.connect(to, rules);
  if (address.protocol !== 'https:') return socket;
  const { host } = to;
  const secure = connect({
    ...tls,
    socket,
    // Whom the certificate must name; the socket alone would stand for this computer.
    host,
    // Said outright, since an environment variable could else admit any server.
    rejectUnauthorized: true,
    ...(!isIP(host) && { servername: host }),
  });
  // It may break before the request listens, which then hears of its close.
  return secure.on('error', () => {});
}
