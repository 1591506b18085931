import { createHmac, hkdfSync } from 'node:crypto';
import { isUsableSecret, SECRET_BYTES } from '../../../shared/contracts/local-constants.ts';
import { sameSecret } from '../../../shared/secret-bytes.ts';
import { bytesOf } from '../../../shared/strict-read.ts';

const PURPOSES = Object.freeze({
  database: '/database',
  backup: '/backup',
  fileStorage: '/file-storage',
  sessionSigning: '/session-signing',
  fieldEncryption: '/field-encryption',
  internalSessionSigning: '/internal-session-signing',
  mailConnections: '/mail-connections',
  fileConnections: '/file-connections',
});

export type KeyPurpose = keyof typeof PURPOSES;

/** A fresh key that the same installation gives again at every start; the caller wipes it. */
export function deriveLocalKey(installationKey: Uint8Array, purpose: KeyPurpose): Buffer {
  requireInstallationKey(installationKey);
  // A closed vault wipes its key; keys derived from zeros would open nothing, ever.
  if (!isUsableSecret(installationKey)) throw new Error('The installation key is no longer open.');
  if (!Object.hasOwn(PURPOSES, purpose)) throw new Error('Unknown key purpose.');
  return deriveKey(installationKey, SALT, PURPOSES[purpose]);
}

/** Names an installation key without telling anything of it. */
export function installationKeyId(installationKey: Uint8Array): string {
  requireInstallationKey(installationKey);
  const digest = createHmac('sha256', installationKey).update(`${SALT}/key-id`).digest();
  return digest.subarray(0, KEY_ID_BYTES).toString('base64url');
}

export const KEY_ID_BYTES = 16;

export function sameKeyId(a: string, b: string): boolean {
  return sameSecret(a, b);
}

export function deriveKey(material: Uint8Array, salt: string | Uint8Array, label: string): Buffer {
  return Buffer.from(hkdfSync('sha256', material, salt, SALT + label, SECRET_BYTES));
}

export function requireInstallationKey(value: unknown): asserts value is Uint8Array {
  if (!isKey(value)) throw new Error('The installation key must be exactly 32 bytes.');
}

const isKey = bytesOf(SECRET_BYTES);
const SALT = 'pardune-stile/k4';
