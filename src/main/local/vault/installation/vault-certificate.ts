/*
 * Settles the certificate's key pair first and then the certificate, since a stored certificate is
 * inspected against the key it will be served with. Whatever cannot be used is made anew, written
 * to the vault folder and only then noted, so an event never tells of a replacement whose write
 * failed.
 */
import { es256KeyFromDer } from '../../../../shared/es256.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import {
  type CertificateKeyPair,
  generateCertificateKeyPair,
  inspectInstallationCertificate,
  issueInstallationCertificate,
} from '../certificate/installation-certificate.ts';
import { buildEnvelope, readSealed } from './vault-files.ts';
import type { VaultOpening } from './vault-opening.ts';

/** The certificate and its key; unlike the installation key, both are made anew when unusable. */
export async function openCertificate(opening: VaultOpening, installationId: string) {
  const { files, now, note } = opening;
  const keyPair = await openCertificateKey(opening, installationId);
  const stored = (await files.read('certificate'))?.toString() ?? null;
  let pem = stored ?? '';
  let verdict = inspectInstallationCertificate(stored, keyPair, now());
  if (!verdict.usable) {
    pem = issueInstallationCertificate(keyPair, now());
    await files.write('certificate', pem);
    note({ kind: 'certificate-issued', reason: stored === null ? 'absent' : verdict.reason });
    // The first verdict describes the refused certificate, so the new one needs its own: `pin` and
    // `notAfter` below are taken from it.
    verdict = inspectInstallationCertificate(pem, keyPair, now());
  }
  if (!verdict.usable) {
    throw new Error('A freshly issued installation certificate did not pass inspection.');
  }
  const privateKeyPem = keyPair.privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();
  /** By the pin the page session trusts it, in place of any authority. */
  const { pin, notAfter } = verdict;
  return Object.freeze({ pem, privateKeyPem, keyPair, pin, notAfter });
}

async function openCertificateKey(
  { files, keyStore, now, note }: VaultOpening,
  installationId: string,
): Promise<CertificateKeyPair> {
  const bytes = await files.read('certificateKey');
  const reading = readSealed(keyStore, bytes, 'certificate-key', installationId);
  if (reading.ok) {
    const stored = es256KeyFromDer(reading.value);
    // Wiped before the null check, so the decoded bytes are cleared whether or not they held a
    // usable key.
    wipe(reading.value);
    if (stored !== null) return stored;
  }
  const keyPair = generateCertificateKeyPair();
  const der = keyPair.privateKey.export({ type: 'pkcs8', format: 'der' });
  try {
    const envelope = buildEnvelope(keyStore, 'certificate-key', installationId, der, now());
    await files.write('certificateKey', envelope);
  } finally {
    wipe(der);
  }
  // `bytes` tells a first key from a replacement: null means there was no file. A seal that opened
  // but held no ES256 key is noted as 'wrong-key-type'.
  if (bytes === null) note({ kind: 'certificate-key-created' });
  else {
    const reason = reading.ok ? 'wrong-key-type' : reading.failure;
    note({ kind: 'certificate-key-replaced', reason });
  }
  return keyPair;
}
