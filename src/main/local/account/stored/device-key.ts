import { createPublicKey, generateKeyPairSync, type KeyObject } from 'node:crypto';
import { es256KeyFromDer, P256_JWK, signEs256 } from '../../../../shared/es256.ts';
import { readMembers } from '../../../../shared/strict-read.ts';
import type { ProofKey, PublicJwk } from '../service/account-service.ts';
import { sha256b64url } from '../service/encoding.ts';

/** By this key the account service knows the computer; its private half never leaves the object. */
export interface DeviceKey extends ProofKey {
  /** The SHA-256 thumbprint of the public half (RFC 7638). */
  readonly thumbprint: string;
}

/** The key, or null for anything but a private key on P-256. */
export function deviceKeyFromPrivateKey(privateKey: KeyObject): DeviceKey | null {
  if (privateKey.type !== 'private' || privateKey.asymmetricKeyType !== 'ec') return null;
  const publicJwk = readMembers(createPublicKey(privateKey).export({ format: 'jwk' }), P256_JWK);
  if (publicJwk === null) return null;
  return Object.freeze({
    publicJwk,
    thumbprint: ecThumbprint(publicJwk),
    sign: (signingInput: Uint8Array) => signEs256(signingInput, privateKey),
  });
}

export function keyFromDer(der: Buffer): DeviceKey | null {
  const pair = es256KeyFromDer(der);
  return pair && deviceKeyFromPrivateKey(pair.privateKey);
}

/** A new key in the form in which it is kept; the caller wipes it. */
export function newDeviceKeyDer(): Buffer {
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  return privateKey.export({ format: 'der', type: 'pkcs8' });
}

export function ecThumbprint({ crv, kty, x, y }: PublicJwk): string {
  // The order of the members is part of the digest.
  const members = JSON.stringify({ crv, kty, x, y });
  return sha256b64url(members);
}
