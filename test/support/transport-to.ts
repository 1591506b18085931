import { nodeAccountHttpTransport } from '../../src/main/local/account/service/node-account-http-transport.ts';
import { publishedKeys } from '../../src/main/local/account/service/published-keys.ts';
import { createNetwork } from '../../src/platform/network/network.ts';
import { STATEMENT_KEYS_MESSAGE } from '../../src/shared/contracts/account-messages.ts';
import type { Fields } from '../../src/shared/strict-read.ts';

/** A computer without a proxy, where all services are played on it. */
const network = createNetwork({ host: { call: async () => null as never } });

export const transportTo = (allowedOrigins: readonly string[], now?: () => number) =>
  nodeAccountHttpTransport({ allowedOrigins, network, now });

/** What the main side answers the backend program that asks for a service's keys. */
export async function keysAnswer(ask: Fields) {
  const issuer = String(ask.issuer);
  const published = await publishedKeys(transportTo([issuer]))(issuer);
  return { type: STATEMENT_KEYS_MESSAGE.answer, issuer, published };
}
