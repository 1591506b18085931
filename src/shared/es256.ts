import {
  createPrivateKey,
  createPublicKey,
  type KeyObject,
  type KeyPairKeyObjectResult,
  sign,
  verify,
} from 'node:crypto';
import { safely } from './guarded.ts';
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

/** A key as it is kept, in PKCS#8; null for any but a whole one on P-256. */
export function es256KeyFromDer(der: Buffer): KeyPairKeyObjectResult | null {
  return safely(() => {
    const privateKey = createPrivateKey({ key: der, type: 'pkcs8', format: 'der' });
    if (privateKey.asymmetricKeyDetails?.namedCurve !== 'prime256v1') return null;
    // The file names the public half too, and nothing has compared the two yet.
    const publicKey = createPublicKey(privateKey);
    const belong = verifyEs256(PROBE, publicKey, signEs256(PROBE, privateKey));
    return belong ? { privateKey, publicKey } : null;
  }, null);
}

const PROBE = Buffer.from('probe');

/** Whether a compact token carries the signature of this key. */
export function isSignedBy(token: string, publicKey: KeyObject): boolean {
  const end = token.lastIndexOf('.');
  const signed = Buffer.from(token.slice(0, end));
  const signature = Buffer.from(token.slice(end + 1), 'base64url');
  return verifyEs256(signed, publicKey, signature);
}
