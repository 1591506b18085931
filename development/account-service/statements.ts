import { generateKeyPairSync, randomUUID, sign } from 'node:crypto';
import { signCompactJws } from '../../src/main/local/account/service/encoding.ts';
import { LOCAL_SIGN_IN_AUDIENCE } from '../../src/shared/contracts/account-messages.ts';
import type { Caller } from './sessions.ts';

export interface StatementAsk {
  readonly audience: string;
  readonly windowJkt: string;
  readonly requestId?: string;
}

/** Signs who the person is, for one window of one application. */
export interface Statements {
  /** What receivers check the signatures with. */
  readonly published: { readonly keys: readonly object[] };
  issue(
    caller: Caller,
    ask: StatementAsk,
  ): { readonly statement: string; readonly expiresIn: number };
}

const LIFE_SECONDS = 60;

export function statements(origin: string, now: () => number): Statements {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const key = { key: privateKey, dsaEncoding: 'ieee-p1363' } as const;
  const kid = randomUUID();

  return Object.freeze<Statements>({
    published: {
      keys: [{ ...publicKey.export({ format: 'jwk' }), kid, use: 'sig', alg: 'ES256' }],
    },
    issue({ account, computer }, { audience, windowJkt, requestId }) {
      const iat = Math.floor(now() / 1000);
      const forTheWorkspace = audience === LOCAL_SIGN_IN_AUDIENCE;
      const statement = signCompactJws(
        { alg: 'ES256', typ: 'vimra-account-assertion+jwt', kid },
        {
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
        },
        input => sign('sha256', input, key),
      );
      return { statement, expiresIn: LIFE_SECONDS };
    },
  });
}
