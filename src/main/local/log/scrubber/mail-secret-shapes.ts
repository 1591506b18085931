import { isLogCode } from '../sync-lines.ts';
import { REDACTED } from './secret-scrubber.ts';

const NAMED_VALUE =
  /(access_token|refresh_token|id_token|code_verifier|client_secret|client_assertion|\b(?:code|token|assertion))(["']?\s*[=:]\s*["']?)([^"'&\s,;}]{8,})/gi;

const BEARER = /\b(Bearer\s+)[A-Za-z0-9._~+/-]{8,}=*/gi;

/** The forms under which Microsoft and Google issue tokens and codes. */
const MAIL_SECRET_SHAPES: readonly RegExp[] = Object.freeze([
  // A JSON Web Token: its first segment begins with an encoded `{"` and a letter. Only the first
  // such beginning in a word is tried, else a line full of them would take quadratic time.
  /eyJ(?<!eyJ[\w-]*?eyJ)[\w-]{6,}\.[\w-]{6,}\.[\w-]*/g,
  /\bEw[A-Za-z0-9+/]{40,}={0,2}/g,
  /\b[01]\.A[\w.-]{20,}/g,
  /\bM\.[A-Z0-9][\w.!*$-]{20,}/g,
  /\bya29\.[\w.-]{20,}/g,
  /\b\d\/\/[\w-]{20,}/g,
  /\b\d\/[\w-]{20,}/g,
]);

/** Removes the tokens, codes and credentials of mail and drive accounts, whose values are unknown. */
export function scrubMailSecrets(text: unknown): string {
  if (typeof text !== 'string') return '';
  const named = text
    .replace(NAMED_VALUE, (_, name: string, separator: string, value: string) => {
      // The programs tell their failures as "code=LOCAL_MAIL_TIMEOUT", which must reach the log.
      const isFailure = name.toLowerCase() === 'code' && isLogCode(value);
      return name + separator + (isFailure ? value : REDACTED);
    })
    .replace(BEARER, `$1${REDACTED}`);
  return MAIL_SECRET_SHAPES.reduce((rest, shape) => rest.replace(shape, REDACTED), named);
}
