import { type KeyObject, sign, verify } from 'node:crypto';
import { base64urlOf, oneOf } from './strict-read.ts';

const isCoordinate = base64urlOf(32);

/** The members of a public key on P-256, as a JWK has them. */
export const P256_JWK = {
  kty: oneOf(['EC']),
  crv: oneOf(['P-256']),
  x: isCoordinate,
  y: isCoordinate,
};

/** A signature as tokens carry it: r and s in their raw form, 32 bytes each. */
export function signEs256(input: Uint8Array, privateKey: KeyObject): Uint8Array {
  return sign('sha256', input, { key: privateKey, dsaEncoding: 'ieee-p1363' });
}

export function verifyEs256(
  input: Uint8Array,
  publicKey: KeyObject,
  signature: Uint8Array,
): boolean {
  return verify('sha256', input, { key: publicKey, dsaEncoding: 'ieee-p1363' }, signature);
}

/** Whether a compact token carries the signature of this key. */
export function isSignedBy(token: string, publicKey: KeyObject): boolean {
  const end = token.lastIndexOf('.');
  const signed = Buffer.from(token.slice(0, end));
  const signature = Buffer.from(token.slice(end + 1), 'base64url');
  return verifyEs256(signed, publicKey, signature);
}
