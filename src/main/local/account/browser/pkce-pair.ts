import { sha256b64url } from '../service/encoding.ts';
import { randomText } from './random-text.ts';

interface PkcePair {
  /** Goes out only with the code's exchange. */
  readonly verifier: string;
  /** Goes through the browser, where others may read it. */
  readonly challenge: string;
}

/** Proves that whoever exchanges a code also asked for it. */
export function pkcePair(): PkcePair {
  const verifier = randomText();
  return Object.freeze({ verifier, challenge: challengeOf(verifier) });
}

export function challengeOf(verifier: string): string {
  return sha256b64url(verifier);
}
