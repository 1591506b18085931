/*
 * Checks that a request was signed by the holder of a P-256 key, for exactly this method, address,
 * body and session token. `check` goes from the signature to the claims, then to nonce, time and
 * repetition, and returns the key's thumbprint. The nonces and the ids already seen live in
 * memory, one set for each call of `proofChecks`.
 */
import { createPublicKey, randomBytes } from 'node:crypto';
import { decodeCompactJws, sha256b64url } from '../../src/main/local/account/service/encoding.ts';
import { ecThumbprint } from '../../src/main/local/account/stored/device-key.ts';
import { isSignedBy, P256_JWK } from '../../src/shared/es256.ts';
import { safely } from '../../src/shared/guarded.ts';
import { isUuid, oneOf, readRecord, record, text, whole } from '../../src/shared/strict-read.ts';
import { insist } from './refusal.ts';

interface ProvedRequest {
  readonly proof: string;
  readonly method: string;
  readonly url: string;
  readonly body: Uint8Array;
  /** The session's token; empty when the request came without one. */
  readonly session: string;
}

const NONCE_LIFE_MS = 300_000;
const CLOCK_SLACK_SECONDS = 60;

const HEADER = {
  typ: oneOf(['dpop+jwt']),
  alg: oneOf(['ES256']),
  jwk: record(P256_JWK),
};

export function proofChecks(now: () => number) {
  const seen = new Map<string, number>();
  let current = { nonce: newNonce(), until: now() + NONCE_LIFE_MS };
  let earlier: string | null = null;

  /** The nonce that the next proof is to name. */
  function nonce(): string {
    // Nonces change only when somebody asks. The one replaced stays valid until the next change,
    // so a client that has just received it isn't turned away.
    if (now() >= current.until) {
      earlier = current.nonce;
      current = { nonce: newNonce(), until: now() + NONCE_LIFE_MS };
    }
    return current.nonce;
  }

  return Object.freeze({
    nonce,
    /** The thumbprint of the key whose holder sent this very request, for the first time and now. */
    check({ proof, method, url, body, session }: ProvedRequest) {
      const jws = decodeCompactJws(proof, 4096);
      const jwk = readRecord(jws?.header, HEADER)?.jwk;
      insist(jws && jwk, 'proof-refused');
      // Coordinates that lie on no curve make no key.
      const key = safely(() => createPublicKey({ key: { ...jwk }, format: 'jwk' }), null);
      insist(key && isSignedBy(proof, key), 'proof-refused');

      const claims = readRecord(
        jws.payload,
        {
          jti: isUuid,
          htm: oneOf([method]),
          htu: oneOf([url]),
          iat: whole(0),
          bh: oneOf([sha256b64url(body)]),
          ...(session !== '' && { ath: oneOf([sha256b64url(session)]) }),
        },
        { nonce: text(64) },
      );
      insist(claims, 'proof-refused');
      // `nonce()` must be called before `earlier` is read, because it may change both. The claim
      // is optional above so that a proof without it is told to fetch one.
      const known = [nonce(), earlier].includes(claims.nonce ?? '');
      insist(known, 'use-dpop-nonce');
      const nowSeconds = now() / 1000;
      insist(Math.abs(claims.iat - nowSeconds) <= CLOCK_SLACK_SECONDS, 'proof-refused');
      for (const [jti, until] of seen) if (until < nowSeconds) seen.delete(jti);
      insist(!seen.has(claims.jti), 'proof-refused');
      // A proof dated 60 seconds ahead at second 1000 passes until 1120, so its id is remembered
      // that long.
      seen.set(claims.jti, nowSeconds + 2 * CLOCK_SLACK_SECONDS);
      return ecThumbprint(jwk);
    },
  });
}

function newNonce(): string {
  return randomBytes(16).toString('base64url');
}
