/*
 * Issues short-lived signed statements about a caller, each bound to the key of one window through
 * the cnf claim. One signer is made per instance, and its public half is exported once under the
 * same kid, so receivers can check every statement of that instance. The caller is taken as given:
 * the state of account and session must have been checked before.
 */
import { randomUUID } from 'node:crypto';
import { LOCAL_SIGN_IN_AUDIENCE } from '../../src/shared/contracts/account-messages.ts';
import { tokenSigner } from '../sign-in-tokens.ts';
import type { Caller } from './sessions.ts';

interface StatementAsk {
  readonly audience: string;
  readonly windowJkt: string;
  readonly requestId?: string;
}

const LIFE_SECONDS = 60;

export type Statements = ReturnType<typeof statements>;

/** Signs who the person is, for one window of one application. */
export function statements(origin: string, now: () => number) {
  const { publicKey, kid, sign } = tokenSigner('vimra-account-assertion+jwt');

  return Object.freeze({
    /** What receivers check the signatures with. */
    published: {
      keys: [{ ...publicKey.export({ format: 'jwk' }), kid, use: 'sig', alg: 'ES256' }],
    },
    issue({ account, computer }: Caller, { audience, windowJkt, requestId }: StatementAsk) {
      const iat = Math.floor(now() / 1000);
      // Email, name and sign-in time go to this one audience only. For others the spread of false
      // adds nothing, and they learn just the account and device ids.
      const forTheWorkspace = audience === LOCAL_SIGN_IN_AUDIENCE;
      const statement = sign({
        iss: origin,
        aud: audience,
        sub: account.accountId,
        deviceId: computer.deviceId,
        edition: 'local',
        cnf: { jkt: windowJkt },
        ...(requestId !== undefined && { nonce: requestId }),
        iat,
        exp: iat + LIFE_SECONDS,
        jti: randomUUID(),
        ...(forTheWorkspace && {
          auth_time: computer.authTime,
          email: account.email,
          email_verified: true,
          name: account.name,
        }),
      });
      return { statement, expiresIn: LIFE_SECONDS };
    },
  });
}
