import { decodeCompactJws } from '../service/encoding.ts';
import { MAX_TOKEN_CHARS } from './id-token.ts';

/**
 * How the directory's token names the provider behind a Google or Apple sign-in, in a code that holds
 * none of its values: directories differ in this, and the account service has to know.
 */
export function doorFTokenShapeCode(accessToken: string): string {
  const claims = decodeCompactJws(accessToken, MAX_TOKEN_CHARS)?.payload;
  if (claims === undefined) return 'unreadable';
  const { idp, iss, email } = claims;
  const hasEmail = typeof email === 'string' && email !== '';
  return `idp-${providerForm(idp, iss)}-email-${hasEmail ? 'yes' : 'no'}`;
}

function providerForm(idp: unknown, iss: unknown): string {
  if (idp === undefined) return 'absent';
  if (typeof idp !== 'string') return 'not-text';
  if (idp === iss) return 'iss';
  return DOOR_F_IDP_FORMS.get(idp) ?? 'other';
}

const DOOR_F_IDP_FORMS: ReadonlyMap<string, string> = new Map([
  ['google.com', 'google-com'],
  ['accounts.google.com', 'accounts-google-com'],
  ['https://accounts.google.com', 'https-accounts-google-com'],
  ['google', 'google'],
  ['Google', 'google-capital'],
  ['appleid.apple.com', 'appleid-apple-com'],
  ['https://appleid.apple.com', 'https-appleid-apple-com'],
]);
