import {
  generateCertificateKeyPair,
  issueSelfSignedCertificate,
} from '../src/main/local/vault/certificate/installation-certificate.ts';
import type { TlsTrust } from '../src/platform/network/new-connection.ts';
import { LOOPBACK_ADDRESS } from '../src/shared/contracts/local-constants.ts';

/** In PEM. */
export interface Certificate {
  readonly key: string;
  readonly cert: string;
}

/** For a service that is played on this computer. */
export function freshCertificate(): Certificate {
  const keys = generateCertificateKeyPair();
  const daysOn = (days: number) => new Date(Date.now() + days * 86_400_000);
  return {
    key: keys.privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert: issueSelfSignedCertificate({
      ...keys,
      host: LOOPBACK_ADDRESS,
      notBefore: daysOn(-1),
      notAfter: daysOn(1),
    }),
  };
}

/** The certificate itself is the one trusted, so its name says nothing more. */
export function trustIn({ cert }: Certificate): TlsTrust {
  return { ca: cert, checkServerIdentity: () => undefined };
}
