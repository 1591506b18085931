import { createPublicKey, type KeyObject } from 'node:crypto';
import { P256_JWK } from '../../../src/shared/es256.ts';
import { isServiceOrigin } from '../../../src/shared/service-origin.ts';
import {
  isAnything,
  isRecord,
  listOf,
  parseJson,
  readMembers,
  text,
} from '../../../src/shared/strict-read.ts';

/** Where an account service publishes the keys with which it signs statements. */
const STATEMENT_KEYS_PATH = '/.well-known/jwks.json';

const TIMEOUT_MS = 10_000;
const MAX_BYTES = 64 * 1024;

/** The service's key of that name, or null when it has none. Throws when it cannot be asked. */
export async function statementKey(issuer: string, kid: string): Promise<KeyObject | null> {
  const response = await fetch(issuer + STATEMENT_KEYS_PATH, {
    redirect: 'error',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  if (!response.ok || !response.body) throw new Error('The statement keys are not available.');
  const answer = readMembers(parseJson(await limitedBytes(response.body)), { keys: isList });
  const named = answer?.keys.find(key => isRecord(key) && key.kid === kid);
  const key = readMembers(named, P256_JWK);
  return key && createPublicKey({ key: { ...key }, format: 'jwk' });
}

const isList = listOf(isAnything);

/** An origin that may be asked for keys. */
export function isIssuer(value: unknown, loopbackHttp: boolean): value is string {
  return isShort(value) && isServiceOrigin(value, loopbackHttp);
}

const isShort = text(512);

async function limitedBytes(body: AsyncIterable<Uint8Array>): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  for await (const chunk of body) {
    length += chunk.length;
    if (length > MAX_BYTES) throw new Error('The statement keys are too long.');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
