/*
 * Makes ES256 statements that live for a minute, and answers over loopback HTTP with the public
 * key that verifies them. Each call of the factory makes its own key pair in memory, shared by the
 * signer and the HTTP server, so a statement verifies only against the key set of the same
 * instance. Issuing works without listening; listening only makes the key reachable.
 */
import { generateKeyPairSync, randomUUID, sign } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { LOCAL_SIGN_IN_AUDIENCE } from '../../../shared/contracts/account-messages.ts';
import { LOOPBACK_ADDRESS } from '../../../shared/contracts/local-constants.ts';
import { plainHttpAllowed } from '../../../shared/service-origin.ts';
import type { AccountSignIn } from './account-client.ts';

/** Signs statements as the account service does, and publishes the key that checks them. */
export interface StandInStatements {
  issue(
    signIn: AccountSignIn,
    audience: string,
    windowJkt: string,
    requestId?: string | null,
  ): string;
  /** Serves the public key at the service's address, when that is on this computer. */
  listen(): Promise<void>;
  close(): Promise<void>;
}

export const STATEMENT_LIFE_SECONDS = 60;
const KEY_ID = 'stand-in';

export function standInStatements(serviceOrigin: string, now: () => number): StandInStatements {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const keys = [{ ...publicKey.export({ format: 'jwk' }), kid: KEY_ID }];
  const server = createServer((request, response) => {
    const found = request.url === '/.well-known/jwks.json';
    response.writeHead(found ? 200 : 404, { 'content-type': 'application/json' });
    response.end(JSON.stringify(found ? { keys } : {}));
  });

  return Object.freeze<StandInStatements>({
    issue(signIn, audience, windowJkt, requestId) {
      // The claims count whole seconds, rounded down: a clock at 1700000000999 ms gives iat
      // 1700000000 and exp 1700000060.
      const at = Math.floor(now() / 1000);
      const header = { alg: 'ES256', typ: 'vimra-account-assertion+jwt', kid: KEY_ID };
      const claims = {
        iss: serviceOrigin,
        aud: audience,
        sub: signIn.accountId,
        deviceId: signIn.deviceId,
        edition: 'local',
        cnf: { jkt: windowJkt },
        ...(requestId ? { nonce: requestId } : {}),
        iat: at,
        exp: at + STATEMENT_LIFE_SECONDS,
        jti: randomUUID(),
        ...(audience === LOCAL_SIGN_IN_AUDIENCE
          ? { auth_time: Math.floor(signIn.signedInAtMs / 1000) }
          : {}),
      };
      const signed = `${encoded(header)}.${encoded(claims)}`;
      // JWS wants the bare 64 bytes of r and s; Node signs in DER by default, which a verifier of
      // ES256 refuses.
      const key = { key: privateKey, dsaEncoding: 'ieee-p1363' } as const;
      return `${signed}.${sign('sha256', Buffer.from(signed), key).toString('base64url')}`;
    },
    async listen() {
      const { protocol, hostname, port } = new URL(serviceOrigin);
      // Returns quietly for a repeated call, an https origin or a host that may not use plain
      // HTTP.
      if (server.listening || protocol !== 'http:' || !plainHttpAllowed(hostname)) return;
      server.listen(Number(port), LOOPBACK_ADDRESS);
      await once(server, 'listening');
      // The open server alone must not keep the process running.
      server.unref();
    },
    async close() {
      if (!server.listening) return;
      server.close();
      // Connections kept alive would otherwise delay the close event awaited below.
      server.closeAllConnections();
      await once(server, 'close');
    },
  });
}

function encoded(part: object): string {
  return Buffer.from(JSON.stringify(part)).toString('base64url');
}
