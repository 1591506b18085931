/*
 * Stands in for the account service on a loopback port: it serves one public key and signs
 * statements with the matching private key. The caller takes the challenge's values, passes them
 * to statement() and hands the result to the backend, which can look up the key under the issuer's
 * address.
 */
import { generateKeyPairSync, randomUUID } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { signCompactJws } from '../../../src/main/local/account/service/encoding.ts';
import { signEs256 } from '../../../src/shared/es256.ts';

/**
 * Made once when the module loads, so tests can compare answers with the same two ids.
 */
export const ACCOUNT = randomUUID();
export const DEVICE = randomUUID();

interface Asked {
  readonly windowJkt: string;
  readonly requestId: string;
}

/** An account service that publishes its key and signs statements as the true one does. */
export async function accountService() {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const server = createServer((request, response) => {
    const key = { ...publicKey.export({ format: 'jwk' }), kid: 'k1', use: 'sig' };
    if (request.url === '/.well-known/jwks.json') response.end(JSON.stringify({ keys: [key] }));
    else response.writeHead(404).end();
  });
  // Port 0 lets the system choose a free one, which is known only after listening has begun. The
  // issuer is therefore built afterwards.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const issuer = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    issuer,
    // The given claims and header fields are spread last, so they replace the valid defaults and a
    // test can spoil exactly one of them.
    statement({ windowJkt, requestId }: Asked, claims: object = {}, header: object = {}) {
      const iat = Math.floor(Date.now() / 1000);
      return signCompactJws(
        { alg: 'ES256', typ: 'vimra-account-assertion+jwt', kid: 'k1', ...header },
        {
          iss: issuer,
          aud: 'vimra-local',
          sub: ACCOUNT,
          deviceId: DEVICE,
          edition: 'local',
          cnf: { jkt: windowJkt },
          nonce: requestId,
          iat,
          exp: iat + 60,
          jti: randomUUID(),
          auth_time: iat,
          email: 'ada@example.org',
          email_verified: true,
          ...claims,
        },
        input => signEs256(input, privateKey),
      );
    },
    close: () => new Promise(resolve => server.close(resolve)),
  };
}
