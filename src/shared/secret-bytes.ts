import { randomBytes, timingSafeEqual } from 'node:crypto';

/** Compares secrets without telling by the time taken where they differ; unequal lengths differ. */
export function sameSecret(a: string | Uint8Array, b: string | Uint8Array): boolean {
  const [left, right] = [bytesOf(a), bytesOf(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}

/** 43 characters that nobody can guess, fit for an address. */
export function randomText(): string {
  return randomBytes(32).toString('base64url');
}

export function wipe(...secrets: readonly (Uint8Array | null | undefined)[]): void {
  for (const secret of secrets) secret?.fill(0);
}

function bytesOf(value: string | Uint8Array): Uint8Array {
  return typeof value === 'string' ? Buffer.from(value, 'utf8') : value;
}
