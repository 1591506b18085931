import type { Guard } from './strict-read.ts';

/** Null for anything but the one canonical spelling, so that no two texts name the same bytes. */
export function decodeCanonicalBase64(text: unknown): Uint8Array | null {
  if (typeof text !== 'string' || text === '') return null;
  const bytes = Buffer.from(text, 'base64');
  return bytes.toString('base64') === text ? bytes : null;
}

/** Exactly so many bytes. */
export function base64Of(bytes: number): Guard<string> {
  return (value): value is string => decodeCanonicalBase64(value)?.length === bytes;
}
