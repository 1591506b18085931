import { createHmac } from 'node:crypto';
import { isSessionToken } from '../../../src/shared/contracts/account-messages.ts';
import { sameSecret } from '../../../src/shared/secret-bytes.ts';
import { isUuid, parseJson, readMembers } from '../../../src/shared/strict-read.ts';
import type { OpenSession } from './person.ts';

/** Signed under a key that outlives this program, so that a restart leaves the cookie good. */
export function sessionTokens(key: Uint8Array) {
  const sign = (claims: string) => createHmac('sha256', key).update(claims).digest('base64url');
  return Object.freeze({
    tokenOf({ id, expiresAt }: OpenSession) {
      const exp = Math.floor(Date.parse(expiresAt) / 1000);
      const claims = `${HEADER}.${encoded({ sessionId: id, exp })}`;
      return `${claims}.${sign(claims)}`;
    },
    /** The session that a token of ours names; null for any other text. */
    sessionIdOf(token: string) {
      const end = token.lastIndexOf('.');
      if (!isSessionToken(token) || !sameSecret(token.slice(end + 1), sign(token.slice(0, end)))) {
        return null;
      }
      const payload = token.slice(token.indexOf('.') + 1, end);
      const claims = parseJson(Buffer.from(payload, 'base64url'));
      return readMembers(claims, { sessionId: isUuid })?.sessionId ?? null;
    },
  });
}

const HEADER = encoded({ alg: 'HS256', typ: 'JWT' });

function encoded(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}
