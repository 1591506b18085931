import { LOCAL_SIGN_IN_AUDIENCE } from '../../../../../shared/contracts/account-messages.ts';
import type { HostedStatementRequest } from '../../../../../shared/contracts/hosted-statement.ts';
import {
  type Fields,
  type Guard,
  isAnything,
  isString,
  isUuid,
  oneOf,
  readRecord,
  record,
  type Shape,
  text,
  whole,
} from '../../../../../shared/strict-read.ts';
import { decodeCompactJws } from '../encoding.ts';
import { PersonText } from '../person-text.ts';
import { isStatementEmail, isStatementName } from '../plain-words.ts';

const MAX_STATEMENT_LENGTH = 4096;
const STATEMENT_MAX_LIFE_SECONDS = 60;
/** The directory's clock, which timed the sign-in, may run ahead of the service's. */
const STATEMENT_AUTH_TIME_SKEW_SECONDS = 120;

/** For whom a statement is asked, and what it must then say. */
export interface StatementRequest extends HostedStatementRequest {
  readonly accountId: string;
  readonly deviceId: string;
}

export interface IssuedStatement {
  readonly statement: string;
  /** In seconds. */
  readonly expiresIn: number;
  readonly authTime?: number;
  readonly person?: StatementPerson;
}

interface StatementPerson {
  readonly email?: PersonText;
  /** The address only passes mail on. */
  readonly emailRelay?: true;
  readonly name?: PersonText;
}

export function parseIssuedStatement(
  body: unknown,
  issuer: string,
  expect: StatementRequest,
): IssuedStatement | null {
  const read = readRecord(body, {
    statement: isString,
    expiresIn: whole(1, STATEMENT_MAX_LIFE_SECONDS),
  });
  const said = read && readStatement(read.statement, issuer, expect);
  return said && Object.freeze({ ...read, ...said });
}

const isTime = whole(0, 100_000_000_000);
const HEADER = {
  alg: oneOf(['ES256']),
  typ: oneOf(['vimra-account-assertion+jwt']),
  kid: text(64, { pattern: /^[A-Za-z0-9._-]+$/ }),
};
/** Only the sign-in to the workspace itself learns when and as whom the person signed in. */
const STATEMENT_PERSON_CLAIMS = {
  auth_time: isAnything,
  email: isAnything,
  email_verified: isAnything,
  name: isAnything,
  email_relay: isAnything,
};

/** What the claims must say of the issuer, the receiver, the person and their computer. */
interface ExpectedClaims extends Record<'iss' | 'aud' | 'sub' | 'deviceId', Guard<string>> {
  readonly windowJkt: string;
  readonly requestId: string | null;
}

/**
 * The claims of a statement for exactly this window and request, which lives for a minute at most.
 * Whoever receives it checks the signature and the time.
 */
export function readStatementClaims(
  statement: string,
  { windowJkt, requestId, ...expected }: ExpectedClaims,
  optional: Shape = {},
) {
  const jws = decodeCompactJws(statement, MAX_STATEMENT_LENGTH);
  if (!jws || !readRecord(jws.header, HEADER)) return null;
  const claims = readRecord(
    jws.payload,
    {
      ...expected,
      edition: oneOf(['local']),
      cnf: record({ jkt: oneOf([windowJkt]) }),
      iat: isTime,
      exp: isTime,
      jti: isUuid,
      ...(requestId !== null && { nonce: oneOf([requestId]) }),
    },
    optional,
  );
  if (!claims) return null;
  const lifeSeconds = claims.exp - claims.iat;
  return lifeSeconds > 0 && lifeSeconds <= STATEMENT_MAX_LIFE_SECONDS ? claims : null;
}

export function readStatement(
  statement: string,
  issuer: string,
  { accountId, deviceId, audience, windowJkt, requestId }: StatementRequest,
): Pick<IssuedStatement, 'authTime' | 'person'> | null {
  const expected = {
    iss: oneOf([issuer]),
    aud: oneOf([audience]),
    sub: oneOf([accountId]),
    deviceId: oneOf([deviceId]),
    windowJkt,
    requestId,
  };
  const isOwnSignIn = audience === LOCAL_SIGN_IN_AUDIENCE;
  const claims = readStatementClaims(
    statement,
    expected,
    isOwnSignIn ? STATEMENT_PERSON_CLAIMS : {},
  );
  if (!claims) return null;
  const { auth_time: authTime } = claims;
  if (authTime !== undefined && !whole(1, claims.iat + STATEMENT_AUTH_TIME_SKEW_SECONDS)(authTime))
    return null;
  const person = statementPerson(claims);
  return { ...(authTime !== undefined && { authTime }), ...(person && { person }) };
}

/** Whom the statement names; a claim out of shape is left out and refuses nothing. */
function statementPerson(claims: Fields): StatementPerson | null {
  const email = claims.email_verified === true && isStatementEmail(claims.email) && claims.email;
  const name = isStatementName(claims.name) && claims.name;
  if (!email && !name) return null;
  return Object.freeze({
    ...(email && { email: PersonText.of(email) }),
    ...(email && claims.email_relay === true && { emailRelay: true }),
    ...(name && { name: PersonText.of(name) }),
  });
}
