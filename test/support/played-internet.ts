import type { RequestListener } from 'node:http';
import { onTestFinished } from 'vitest';
import { freshCertificate, trustIn } from '../../development/certificate.ts';
import { serve } from '../../development/http.ts';
import { connectToFirst } from '../../src/platform/network/connect-to-first.ts';
import { createNetwork, type NetworkPorts } from '../../src/platform/network/network.ts';
import type { TlsTrust } from '../../src/platform/network/new-connection.ts';
import { LOOPBACK_ADDRESS } from '../../src/shared/contracts/local-constants.ts';

/** Sites of the public internet, played on this computer; none of the rules about addresses is eased. */
export interface PlayedInternet {
  /** For a network, whose names then lead to public addresses, and those to here. */
  readonly ways: { readonly [Way in 'resolve' | 'connectTo']: NonNullable<NetworkPorts[Way]> };
  readonly network: ReturnType<typeof createNetwork>;
  readonly tls: TlsTrust;
  /** Over HTTPS alone. A host without an answer has no address. */
  answer(host: string, listener: RequestListener): void;
  /** Where a host's name leads from now on, in place of a public address. */
  lead(host: string, addresses: readonly string[]): void;
  /** Each address that was connected to, in order. */
  readonly reached: readonly string[];
  close(): Promise<void>;
}

const PUBLIC_ADDRESS = '1.2.3.4';

async function playInternet(): Promise<PlayedInternet> {
  const listeners = new Map<string, RequestListener>();
  const led = new Map<string, readonly string[]>();
  const reached: string[] = [];
  const certificate = freshCertificate();
  const { origin, close } = await serve(
    (request, response) => {
      const host = request.headers.host?.replace(/:\d+$/, '') ?? '';
      listeners.get(host)?.(request, response);
    },
    0,
    certificate,
  );
  const port = Number(new URL(origin).port);
  const ways: PlayedInternet['ways'] = {
    resolve: async name => led.get(name) ?? (listeners.has(name) ? [PUBLIC_ADDRESS] : []),
    connectTo(addresses, to, patience) {
      // What else is played on this computer, as the account service.
      if (addresses.includes(LOOPBACK_ADDRESS)) return connectToFirst(addresses, to, patience);
      reached.push(...addresses.slice(0, 1));
      return connectToFirst([new URL(origin).hostname], port, patience);
    },
  };
  return Object.freeze<PlayedInternet>({
    ways,
    network: createNetwork({ host: { call: async () => null as never }, ...ways }),
    tls: trustIn(certificate),
    answer: (host, listener) => void listeners.set(host, listener),
    lead: (host, addresses) => void led.set(host, addresses),
    reached,
    close,
  });
}

/** For one test. */
export async function internetForTest(): Promise<PlayedInternet> {
  const internet = await playInternet();
  onTestFinished(internet.close);
  return internet;
}
