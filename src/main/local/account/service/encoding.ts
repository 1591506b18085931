import { createHash } from 'node:crypto';
import { type Fields, isRecord, parseJson, text } from '../../../../shared/strict-read.ts';

/** Never padded; a text counts by its UTF-8 bytes. */
function b64url(data: string | Uint8Array): string {
  return Buffer.from(data).toString('base64url');
}

/** Null for anything but the one canonical spelling, so that no two texts name the same bytes. */
export function b64urlDecode(value: string): Uint8Array | null {
  const bytes = Buffer.from(value, 'base64url');
  return value !== '' && b64url(bytes) === value ? bytes : null;
}

export function sha256b64url(data: string | Uint8Array): string {
  return createHash('sha256').update(data).digest('base64url');
}

export function parseJsonObject(bytes: Uint8Array): Fields | null {
  const value = parseJson(bytes);
  return isRecord(value) ? value : null;
}

/** Reads a signed token without checking its signature: whoever relies on it must. */
export function decodeCompactJws(token: unknown, maxLength: number) {
  if (!text(maxLength)(token)) return null;
  const parts = token.split('.').map(b64urlDecode);
  const [head, body, signature] = parts;
  if (parts.length !== 3 || !head || !body || !signature) return null;
  const header = parseJsonObject(head);
  const payload = parseJsonObject(body);
  return header && payload && { header, payload };
}

/** Signs with a key of P-256, whose signatures must come in the raw form. */
export function signCompactJws(
  header: object,
  payload: object,
  sign: (signingInput: Uint8Array) => Uint8Array,
): string {
  const signingInput = `${b64url(JSON.stringify(header))}.${b64url(JSON.stringify(payload))}`;
  return `${signingInput}.${b64url(sign(Buffer.from(signingInput)))}`;
}
