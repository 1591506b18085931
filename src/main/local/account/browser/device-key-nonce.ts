import { sha256b64url } from '../service/encoding.ts';

/**
 * Ties a sign-in at the directory to this computer's key: the account service makes the same nonce
 * from the key that proves the session's start, so a stolen sign-in starts no session elsewhere.
 */
export function deviceKeyNonce(thumbprint: string, salt: string): string {
  return sha256b64url(`device-key-nonce/1.${thumbprint}.${salt}`);
}
