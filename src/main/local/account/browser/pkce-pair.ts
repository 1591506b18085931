import { randomText } from '../../../../shared/secret-bytes.ts';
import { sha256b64url } from '../service/encoding.ts';

/**
 * Proves that whoever exchanges a code also asked for it. The verifier goes out only with the exchange;
 * the challenge goes through the browser, where others may read it.
 */
export function pkcePair() {
  const verifier = randomText();
  return Object.freeze({ verifier, challenge: challengeOf(verifier) });
}

export function challengeOf(verifier: string): string {
  return sha256b64url(verifier);
}
