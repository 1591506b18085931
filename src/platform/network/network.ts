import { isIP, type Socket } from 'node:net';
import { codedError } from '../../shared/coded-error.ts';
import { type Clock, systemClock } from '../../shared/timers.ts';
import type { Host } from '../host.ts';
import { connectThroughProxy } from './connect-through-proxy.ts';
import { connectToFirst } from './connect-to-first.ts';
import { authorityOf, type Destination } from './destination.ts';

/** The one way out of the program: for what pages ask for, and for the main side's own requests. */
export type Network = ReturnType<typeof createNetwork>;

export interface ConnectionRules {
  /** False: past the proxy that the computer's settings name. True when absent. */
  readonly usesProxy?: boolean;
  /** Judges the very address that is connected to then. A proxy's own is nobody's business. */
  readonly admits?: (address: string) => boolean;
  /** Judged already: it reaches one of these, whatever the name leads to by now. */
  readonly addresses?: readonly string[] | undefined;
  readonly signal?: AbortSignal;
}

interface Connection {
  readonly socket: Socket;
  /** It leads through the computer's proxy, which reads whatever is not encrypted. */
  readonly proxied: boolean;
}

class NetworkError extends codedError('NetworkError', {
  NETWORK_NAME_UNKNOWN: 'No address is known for the name.',
  NETWORK_ADDRESS_REFUSED: 'The address may not be reached.',
  NETWORK_UNREACHABLE: 'Nothing answers there.',
}) {}

export interface NetworkPorts {
  readonly host: Pick<Host, 'call'>;
  readonly clock?: Clock;
  readonly resolve?: ((hostname: string) => Promise<readonly string[]>) | undefined;
  readonly connectTo?: typeof connectToFirst | undefined;
}

/** A page opens several connections to the same few places within moments. */
const REMEMBERED_MS = 10_000;
/** A proxy would look for it where it runs itself. */
const THIS_COMPUTER = /^(?:(?:.+\.)?localhost\.?|127\.[\d.]+|\[::1\])$/;

export function createNetwork({
  host,
  clock = systemClock,
  // The runtime's own look-up does only two at a time, and a page names dozens of hosts at once.
  resolve = name => host.call('network.addresses', { name }),
  connectTo = connectToFirst,
}: NetworkPorts) {
  const addressesOf = remembered(async name => {
    const addresses = await resolve(name).catch(() => []);
    if (addresses.length === 0) throw new NetworkError('NETWORK_NAME_UNKNOWN');
    return addresses;
  }, clock);
  const proxyOfOrigin = remembered(url => host.call('network.proxy', { url }), clock);
  const proxyFor = async (url: string) => {
    const { origin, hostname } = new URL(url);
    return THIS_COMPUTER.test(hostname) ? null : proxyOfOrigin(`${origin}/`);
  };

  return Object.freeze({
    /** What the computer's settings name for an address; null: no proxy. */
    proxyFor,
    /** As the computer finds them. Rejects when there are none. */
    addressesOf,
    /** Rejects with a `NetworkError`. */
    async connect(
      to: Destination,
      { usesProxy = true, admits = () => true, addresses, signal }: ConnectionRules = {},
    ): Promise<Connection> {
      const patience = { clock, signal };
      const proxy = usesProxy
        ? await proxyFor(`https://${authorityOf(to)}`).catch(unreachable)
        : null;
      if (proxy !== null) {
        const socket = await connectThroughProxy(proxy, to, patience).catch(unreachable);
        return { socket, proxied: true };
      }
      const found = addresses ?? (isIP(to.host) ? [to.host] : await addressesOf(to.host));
      const admitted = found.filter(admits);
      if (admitted.length === 0) throw new NetworkError('NETWORK_ADDRESS_REFUSED');
      const socket = await connectTo(admitted, to.port, patience).catch(unreachable);
      return { socket, proxied: false };
    },
  });
}

/** Asks once for all who want the same within a short time; a failure is asked anew. */
function remembered<T>(
  ask: (key: string) => Promise<T>,
  clock: Clock,
): (key: string) => Promise<T> {
  const answers = new Map<string, Promise<T>>();
  return key => {
    const known = answers.get(key);
    if (known !== undefined) return known;
    const answer = ask(key);
    answers.set(key, answer);
    const forget = () => void answers.delete(key);
    answer.then(() => clock.after(REMEMBERED_MS, forget), forget);
    return answer;
  };
}

function unreachable(): never {
  throw new NetworkError('NETWORK_UNREACHABLE');
}
