/*
 * Builds a self-signed certificate for the local host out of DER pieces, signs it with a P-256
 * key, and later judges whether a stored one can still be used. Issuing and inspecting both rely
 * on the same SPKI bytes: they go into the certificate, are compared with the caller's key and are
 * hashed into the pin. The pin therefore hangs on the key pair alone, and a renewed certificate
 * for the same keys keeps it. Inspection answers with the first fault it meets, so the order of
 * its checks decides which reason is given.
 */
import {
  createHash,
  generateKeyPairSync,
  type KeyObject,
  randomBytes,
  sign,
  X509Certificate,
} from 'node:crypto';
import { LOCAL_HOST } from '../../../../shared/contracts/local-constants.ts';
import { safely } from '../../../../shared/guarded.ts';
import { sameSecret } from '../../../../shared/secret-bytes.ts';
import {
  derBitString,
  derBoolean,
  derExplicit,
  derImplicitPrimitive,
  derOctetString,
  derOid,
  derSequence,
  derSet,
  derTime,
  derUnsignedInteger,
  derUtf8String,
} from './der.ts';

export interface CertificateKeyPair {
  readonly publicKey: KeyObject;
  readonly privateKey: KeyObject;
}

type CertificateVerdict =
  | { readonly usable: true; readonly notAfter: Date; readonly pin: string }
  | { readonly usable: false; readonly reason: CertificateFault };

type CertificateFault =
  'unparsable' | 'wrong-key' | 'wrong-name' | 'bad-signature' | 'is-ca' | 'renew-due';

export function generateCertificateKeyPair(): CertificateKeyPair {
  return generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
}

/** The certificate under which this installation alone serves the private host. */
export function issueInstallationCertificate(keys: CertificateKeyPair, now: number): string {
  // A start one day back lets a clock that runs a little behind accept the certificate at once.
  // The lifetime counts from there, so 7299 days remain from `now`.
  const notBefore = now - DAY_MS;
  const notAfter = notBefore + LIFETIME_DAYS * DAY_MS;
  return issueSelfSignedCertificate({
    ...keys,
    notBefore: new Date(notBefore),
    notAfter: new Date(notAfter),
  });
}

export function issueSelfSignedCertificate({
  publicKey,
  privateKey,
  host = LOCAL_HOST,
  notBefore,
  notAfter,
  serial = freshSerial(),
}: CertificateKeyPair & {
  readonly host?: string | undefined;
  readonly notBefore: Date;
  readonly notAfter: Date;
  readonly serial?: Uint8Array | undefined;
}): string {
  // `derTime` refuses fractions of a second, so both times are rounded down first. Two times
  // within the same second become equal and are refused below.
  const [begin, end] = [wholeSeconds(notBefore), wholeSeconds(notAfter)];
  // An invalid date slips through this comparison, as NaN does, and is stopped by `derTime`.
  if (end <= begin) throw new Error('The certificate must end after it begins.');
  // The same name stands as issuer and as subject, which is what self-signed means.
  const name = derSequence([derSet([derSequence([derOid(COMMON_NAME), derUtf8String(host)])])]);
  // It stands inside the signed part and again beside the signature; X.509 requires both to be the
  // same.
  const algorithm = derSequence([derOid(ECDSA_WITH_SHA256)]);
  const signed = derSequence([
    derExplicit(0, derUnsignedInteger(VERSION_3)),
    derUnsignedInteger(serial),
    algorithm,
    name,
    derSequence([derTime(begin), derTime(end)]),
    name,
    spkiOf(publicKey),
    derExplicit(3, extensions(host, publicKey)),
  ]);
  // The signature covers exactly these bytes, so they go into the certificate as they are. Node
  // writes an ECDSA signature in DER by default, the form that X.509 expects in the bit string.
  const signature = sign('sha256', signed, privateKey);
  return pemOf(derSequence([signed, algorithm, derBitString(signature)]));
}

/** Whether a stored certificate may go on serving; every fault is mended by issuing a new one. */
export function inspectInstallationCertificate(
  pem: string | null,
  { publicKey }: CertificateKeyPair,
  now: number,
): CertificateVerdict {
  const certificate = pem === null ? null : safely(() => new X509Certificate(pem), null);
  if (certificate === null) return faulty('unparsable');
  // A key that was damaged inside a well-formed certificate shows only when it is asked for.
  const certified = safely(() => spkiOf(certificate.publicKey), null);
  // Comes before the signature check, so that a certificate for another key is reported as
  // `wrong-key` and not as `bad-signature`.
  if (!certified || !sameSecret(certified, spkiOf(publicKey))) return faulty('wrong-key');
  // Only the alternative names count; a matching common name alone is not enough.
  if (!certificate.checkHost(LOCAL_HOST, { subject: 'never' })) return faulty('wrong-name');
  if (!certificate.verify(publicKey)) return faulty('bad-signature');
  if (certificate.ca) return faulty('is-ca');
  const notAfter = new Date(certificate.validTo);
  // An unreadable time compares as false and is renewed too.
  const lasting = notAfter.getTime() - now >= RENEWAL_DAYS * DAY_MS;
  return lasting ? { usable: true, notAfter, pin: spkiPinOf(publicKey) } : faulty('renew-due');
}

/** By this the page session knows the certificate, in place of any authority. */
export function spkiPinOf(publicKey: KeyObject): string {
  return createHash('sha256').update(spkiOf(publicKey)).digest('base64');
}

export function samePin(a: string, b: string): boolean {
  return sameSecret(a, b);
}

const DAY_MS = 86_400_000;
const LIFETIME_DAYS = 7300;
/**
 * A fresh certificate has 7299 days left, so its renewal falls due after about 6569 of them.
 */
const RENEWAL_DAYS = 730;

/**
 * X.509 counts versions from zero, and extensions need version 3.
 */
const VERSION_3 = 2;
const COMMON_NAME = '2.5.4.3';
const ECDSA_WITH_SHA256 = '1.2.840.10045.4.3.2';
const BASIC_CONSTRAINTS = '2.5.29.19';
const KEY_USAGE = '2.5.29.15';
const EXTENDED_KEY_USAGE = '2.5.29.37';
const SERVER_AUTHENTICATION = '1.3.6.1.5.5.7.3.1';
const SUBJECT_ALTERNATIVE_NAME = '2.5.29.17';
const SUBJECT_KEY_IDENTIFIER = '2.5.29.14';

function extensions(host: string, publicKey: KeyObject): Buffer {
  // Digital signature is the first bit of the key usage, hence 0x80 with seven unused bits.
  const digitalSignature = derBitString(Buffer.from([0x80]), 7);
  const keyIdentifier = createHash('sha256').update(spkiOf(publicKey)).digest().subarray(0, 20);
  // The empty basic constraints leave the CA flag at its default of false, which DER leaves out.
  return derSequence([
    criticalExtension(BASIC_CONSTRAINTS, derSequence([])),
    criticalExtension(KEY_USAGE, digitalSignature),
    extension(EXTENDED_KEY_USAGE, derSequence([derOid(SERVER_AUTHENTICATION)])),
    extension(
      SUBJECT_ALTERNATIVE_NAME,
      derSequence([derImplicitPrimitive(2, Buffer.from(host, 'ascii'))]),
    ),
    extension(SUBJECT_KEY_IDENTIFIER, derOctetString(keyIdentifier)),
  ]);
}

/**
 * The flag for critical is left out here because DER omits a default of false.
 */
function extension(oid: string, value: Uint8Array): Buffer {
  return derSequence([derOid(oid), derOctetString(value)]);
}

function criticalExtension(oid: string, value: Uint8Array): Buffer {
  return derSequence([derOid(oid), derBoolean(true), derOctetString(value)]);
}

/** Positive and always of sixteen bytes. */
function freshSerial(): Buffer {
  const serial = randomBytes(16);
  // A clear top bit spares the sign byte, and a first byte of 0 becomes 1 because leading zeros
  // would be dropped: 0x80 turns into 0 and then 1.
  serial[0] = (serial[0] ?? 0) & 0x7f || 1;
  return serial;
}

function wholeSeconds(date: Date): Date {
  return new Date(Math.floor(date.getTime() / 1000) * 1000);
}

function spkiOf(publicKey: KeyObject): Buffer {
  return publicKey.export({ type: 'spki', format: 'der' });
}

function pemOf(der: Buffer): string {
  // PEM lines hold 64 characters at most; the empty last item below gives the closing line break.
  const lines = der.toString('base64').match(/.{1,64}/g) ?? [];
  return ['-----BEGIN CERTIFICATE-----', ...lines, '-----END CERTIFICATE-----', ''].join('\n');
}

function faulty(reason: CertificateFault): CertificateVerdict {
  return { usable: false, reason };
}
