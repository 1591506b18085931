import { randomUUID } from 'node:crypto';
import type { ProofKey } from './account-service.ts';
import { sha256b64url, signCompactJws } from './encoding.ts';

export interface ProvedRequest {
  readonly method: string;
  readonly url: string;
  /** Exactly the bytes that are sent; empty when there are none. */
  readonly body: Uint8Array;
  readonly nonce: string | null;
  readonly sessionToken: string | null;
  /** On the service's clock. */
  readonly nowSeconds: number;
}

/** Shows the service that this very request comes from the holder of the device key (RFC 9449). */
export function buildDeviceProof(
  key: ProofKey,
  { method, url, body, nonce, sessionToken, nowSeconds }: ProvedRequest,
): string {
  const { kty, crv, x, y } = key.publicJwk;
  return signCompactJws(
    { typ: 'dpop+jwt', alg: 'ES256', jwk: { kty, crv, x, y } },
    {
      jti: randomUUID(),
      htm: method,
      htu: url,
      iat: nowSeconds,
      bh: sha256b64url(body),
      ...(nonce !== null && { nonce }),
      ...(sessionToken !== null && { ath: sha256b64url(sessionToken) }),
    },
    key.sign,
  );
}
