import { randomBytes } from 'node:crypto';

/** 43 characters that nobody can guess, fit for an address. */
export function randomText(): string {
  return randomBytes(32).toString('base64url');
}
