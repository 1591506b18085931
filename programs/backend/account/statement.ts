import type { KeyObject } from 'node:crypto';
import { LOCAL_SIGN_IN_AUDIENCE } from '../../../src/shared/contracts/account-messages.ts';
import { isSignedBy } from '../../../src/shared/es256.ts';
import {
  type Guard,
  isAnything,
  isUuid,
  oneOf,
  parseJson,
  readRecord,
  record,
  SIGNED_TOKEN,
  text,
  whole,
} from '../../../src/shared/strict-read.ts';

/** What the account service says of the person who signed in for one challenge. */
export interface Statement {
  readonly accountId: string;
  readonly deviceId: string;
  /** Seconds between the person's typing of their credentials and the statement, where it tells. */
  readonly sinceSignIn: number | null;
}

export interface Challenge {
  readonly windowJkt: string;
  readonly requestId: string;
}

/** The service's public key of that name, or null when it has none. */
type KeyOf = (kid: string) => Promise<KeyObject | null>;

/**
 * Null for a statement that the service did not sign or that was made for anything but this
 * challenge. Its times are compared only with each other: the challenge already proves that it is
 * fresh, and this computer's clock may be wrong.
 */
export async function readStatement(
  statement: string,
  issuer: string,
  challenge: Challenge,
  keyOf: KeyOf,
): Promise<Statement | null> {
  if (!isCompact(statement)) return null;
  const [head = '', body = ''] = statement.split('.');
  const header = readRecord(decoded(head), HEADER);
  const claims = readRecord(decoded(body), claimsFor(issuer, challenge), PERSON_CLAIMS);
  if (!header || !claims) return null;
  const { iat, exp, auth_time: signedInAt } = claims;
  if (exp <= iat || exp > iat + MAX_LIFE_SECONDS) return null;
  if (signedInAt !== undefined && signedInAt > iat + CLOCK_SKEW_SECONDS) return null;

  const key = await keyOf(header.kid);
  if (!key || !isSignedBy(statement, key)) return null;
  const sinceSignIn = signedInAt === undefined ? null : Math.max(0, iat - signedInAt);
  return Object.freeze({ accountId: claims.sub, deviceId: claims.deviceId, sinceSignIn });
}

const MAX_LIFE_SECONDS = 60;
const CLOCK_SKEW_SECONDS = 120;

const isCompact = text(4096, { pattern: SIGNED_TOKEN });
const isSeconds = whole(0, 100_000_000_000);

const HEADER = {
  alg: oneOf(['ES256']),
  typ: oneOf(['vimra-account-assertion+jwt']),
  kid: text(64, { pattern: /^[\w.-]+$/ }),
};

function claimsFor(issuer: string, { windowJkt, requestId }: Challenge) {
  return {
    iss: exactly(issuer),
    aud: exactly(LOCAL_SIGN_IN_AUDIENCE),
    sub: isUuid,
    deviceId: isUuid,
    edition: exactly('local'),
    cnf: record({ jkt: exactly(windowJkt) }),
    nonce: exactly(requestId),
    iat: isSeconds,
    exp: isSeconds,
    jti: isUuid,
  };
}

/** Who the person is to the service is nothing that this program needs to know. */
const PERSON_CLAIMS = {
  auth_time: whole(1),
  email: isAnything,
  email_verified: isAnything,
  email_relay: isAnything,
  name: isAnything,
};

function exactly(wanted: string): Guard<string> {
  return oneOf([wanted]);
}

function decoded(part: string): unknown {
  return parseJson(Buffer.from(part, 'base64url'));
}
