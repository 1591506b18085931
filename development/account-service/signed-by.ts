import { type KeyObject, verify } from 'node:crypto';

/** Whether a compact token carries the signature of this key, in the raw form of ES256. */
export function isSignedBy(token: string, key: KeyObject): boolean {
  const end = token.lastIndexOf('.');
  const signed = Buffer.from(token.slice(0, end));
  const signature = Buffer.from(token.slice(end + 1), 'base64url');
  return verify('sha256', signed, { key, dsaEncoding: 'ieee-p1363' }, signature);
}
