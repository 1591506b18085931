import { ACCOUNT_TOKEN_PREFIXES } from '../../../../shared/build-values.ts';
import { type Guard, text } from '../../../../shared/strict-read.ts';

/** The forms in which the account service writes its values; any other spelling is refused. */
const BASE64URL = /^[A-Za-z0-9_-]+$/;
const INSTANT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d{1,9})?Z$/;

/** A SHA-256 digest, of a key (its thumbprint) or of anything else. */
export const isThumbprint = text(43, { least: 43, pattern: BASE64URL });

export const isAccountSessionToken = tokenOf(ACCOUNT_TOKEN_PREFIXES.session);
export const isRenewalHandle = tokenOf(ACCOUNT_TOKEN_PREFIXES.renewal);

export const isServerNonce = text(64, { pattern: BASE64URL });

/** The second in which the service issued it stands in the nonce itself. */
export const SIGN_IN_NONCE_PATTERN =
  /^v1\.(0|[1-9]\d{0,11})\.[A-Za-z0-9_-]{22}\.[A-Za-z0-9_-]{43}$/;

/** The name of an application for which a statement is written. */
export const isApplicationName = text(40, { pattern: /^[a-z][a-z0-9-]+$/ });
export const isRequestId = text(64, { pattern: /^[A-Za-z0-9._:-]+$/ });

/** A wider form than our own files': the service may write an instant to the nanosecond. */
export const isServiceInstant: Guard<string> = (value): value is string =>
  text(40, { pattern: INSTANT })(value) && !Number.isNaN(Date.parse(value));

function tokenOf(prefix: string): Guard<string> {
  const length = prefix.length + 43;
  return text(length, { least: length, pattern: new RegExp(`^${prefix}[A-Za-z0-9_-]+$`) });
}
