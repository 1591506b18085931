/*
 * Checks the certificate an installation issues for its own local host, from single DER bytes up
 * to a TLS handshake. The encoders are compared with fixed bytes, and the finished certificate is
 * also judged by openssl and by Node's TLS, so the code is not measured by its own reader alone.
 * One key pair and one certificate for a fixed moment are shared; the handshake issues another for
 * the present time.
 */
import { spawnSync } from 'node:child_process';
import { X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { connect, createServer } from 'node:tls';
import { describe, expect, it, onTestFinished } from 'vitest';
import {
  derBitString,
  derExplicit,
  derOid,
  derTime,
  derUnsignedInteger,
  encodeLength,
} from '../../../../src/main/local/vault/certificate/der.ts';
import {
  generateCertificateKeyPair,
  inspectInstallationCertificate,
  issueInstallationCertificate,
  spkiPinOf,
} from '../../../../src/main/local/vault/certificate/installation-certificate.ts';
import { LOCAL_HOST } from '../../../../src/shared/contracts/local-constants.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const DAY_MS = 86_400_000;
/**
 * The half second is cut off in the certificate, whose times are whole seconds. That is why the
 * limits below are counted from NOW - 500.
 */
const NOW = Date.UTC(2026, 5, 15, 12, 0, 0, 500);
const keys = generateCertificateKeyPair();
const pem = issueInstallationCertificate(keys, NOW);

describe('DER', () => {
  // Lengths up to 127 take one byte; from 128 a first byte says how many follow, so 256 becomes 82
  // 01 00. An integer with its top bit set gets a zero in front, or 128 would read as negative,
  // and needless zeros are dropped. In the identifier 1.2 shares one byte, 40 * 1 + 2 = 42, hex
  // 2a. From 2050 the time changes from type 17 with a two-digit year to type 18 with four digits.
  it.each<[string, () => Buffer, string]>([
    ['length 127', () => encodeLength(127), '7f'],
    ['length 128', () => encodeLength(128), '8180'],
    ['length 256', () => encodeLength(256), '820100'],
    ['integer 0', () => derUnsignedInteger(0), '020100'],
    ['integer 128', () => derUnsignedInteger(128), '02020080'],
    ['integer bytes', () => derUnsignedInteger(Buffer.from([0, 0, 5])), '020105'],
    ['identifier', () => derOid('1.2.840.10045.4.3.2'), '06082a8648ce3d040302'],
    [
      'last short year',
      () => derTime(new Date(Date.UTC(2050, 0, 1) - 1000)),
      '170d3439313233313233353935395a',
    ],
    [
      'first long year',
      () => derTime(new Date(Date.UTC(2050, 0, 1))),
      '180f32303530303130313030303030305a',
    ],
  ])('%s', (_, encode, hex) => expect(encode().toString('hex')).toBe(hex));

  // 2 ** 32 is the first length that needs five bytes, 8 unused bits would be a whole byte, and
  // tag 31 marks the longer tag form. An identifier starts with 2 at most, and after 0 or 1 the
  // second number stays below 40.
  it.each<[string, () => Buffer]>([
    ['DER length too large.', () => encodeLength(2 ** 32)],
    ['Invalid DER length.', () => encodeLength(-1)],
    ['Invalid DER integer.', () => derUnsignedInteger(1.5)],
    ['Invalid OID.', () => derOid('3.1')],
    ['Invalid OID.', () => derOid('1.40')],
    ['Invalid OID.', () => derOid('1')],
    ['Invalid unused bit count.', () => derBitString(Buffer.alloc(1), 8)],
    ['Invalid tag number.', () => derExplicit(31, Buffer.alloc(1))],
    ['Certificate year out of range.', () => derTime(new Date(Date.UTC(1949, 11, 31)))],
    ['Certificate times are whole seconds.', () => derTime(new Date(1))],
  ])('refuses: %s', (message, encode) => expect(encode).toThrow(message));
});

describe('the installation certificate', () => {
  it('is read and verified by openssl', async () => {
    const file = join(await temporaryFolder(), 'certificate.pem');
    await writeFile(file, pem);
    const text = openssl('x509', '-in', file, '-noout', '-text', '-nameopt', 'oneline');
    // The start is one day before NOW and the end 7299 days after it, 7300 in all. Twenty years
    // with five leap days would be 7305, so the end falls five days short of the day it began.
    for (const line of [
      'Version: 3 (0x2)',
      `Issuer: CN = ${LOCAL_HOST}`,
      'Not Before: Jun 14 12:00:00 2026 GMT',
      'Not After : Jun  9 12:00:00 2046 GMT',
      'X509v3 Basic Constraints: critical\n                CA:FALSE',
      'X509v3 Key Usage: critical\n                Digital Signature\n',
      'X509v3 Extended Key Usage: \n                TLS Web Server Authentication\n',
      `X509v3 Subject Alternative Name: \n                DNS:${LOCAL_HOST}\n`,
    ]) {
      expect(text).toContain(line);
    }
    const purpose = ['-purpose', 'sslserver', '-verify_hostname', LOCAL_HOST];
    const at = ['-attime', String(Math.floor(NOW / 1000))];
    // -partial_chain lets the certificate serve as the trust anchor though it is no CA, and
    // -check_ss_sig has its own signature checked as well.
    const strict = ['-x509_strict', '-check_ss_sig', '-partial_chain'];
    openssl('verify', ...strict, ...purpose, ...at, '-CAfile', file, file);
  });

  it('is accepted in a TLS handshake that trusts it alone', async () => {
    // TLS compares the dates with the real clock, so the shared certificate for NOW cannot be
    // relied on here.
    const current = issueInstallationCertificate(keys, Date.now());
    const key = keys.privateKey.export({ type: 'pkcs8', format: 'pem' });
    const server = createServer({ cert: current, key, minVersion: 'TLSv1.3' }, socket => {
      socket.end('hello');
    });
    onTestFinished(() => void server.close());
    await once(server.listen(0, '127.0.0.1'), 'listening');
    const { port } = server.address() as AddressInfo;
    const socket = connect({ port, host: '127.0.0.1', servername: LOCAL_HOST, ca: current });
    const [greeting] = await once(socket, 'data');
    expect(String(greeting)).toBe('hello');
    expect(socket.authorized).toBe(true);
  });

  it('serves until two years before its end', () => {
    // 7300 days, less the one before NOW, less 730, leave 6569 days. That is the last usable
    // millisecond; one more and renewal is due.
    const last = NOW - 500 + (7300 - 1 - 730) * DAY_MS;
    expect(inspectInstallationCertificate(pem, keys, last)).toEqual({
      usable: true,
      notAfter: new Date(NOW - 500 + 7299 * DAY_MS),
      pin: spkiPinOf(keys.publicKey),
    });
    expect(inspectInstallationCertificate(pem, keys, last + 1)).toMatchObject({
      reason: 'renew-due',
    });
    // A first digit of at most 7 keeps the top bit clear, so the 16 bytes form a positive DER
    // integer without a zero in front.
    expect(new X509Certificate(pem).serialNumber).toMatch(/^[0-7][0-9A-F]{31}$/);
    expect(issueInstallationCertificate(keys, NOW)).not.toBe(pem);
  });

  // Changing the key spoils the signature too, yet wrong-key is expected, so the key has to be
  // judged first. The last byte of the whole certificate belongs to the signature, so there the
  // key still matches.
  it.each<[string, () => string | null]>([
    ['unparsable', () => null],
    ['unparsable', () => 'no certificate'],
    ['wrong-key', () => issueInstallationCertificate(generateCertificateKeyPair(), NOW)],
    ['wrong-key', () => withLastByteChanged(spki())],
    ['bad-signature', () => withLastByteChanged(new X509Certificate(pem).raw)],
  ])('is %s', (reason, stored) => {
    expect(inspectInstallationCertificate(stored(), keys, NOW)).toEqual({ usable: false, reason });
  });

  // Both are made with the right key and the right subject, so the extensions decide. The second
  // is refused although its CN fits, because the name that counts is the alternative one.
  it.each([
    ['is-ca', ['basicConstraints=critical,CA:TRUE', `subjectAltName=DNS:${LOCAL_HOST}`]],
    ['wrong-name', ['basicConstraints=CA:FALSE', 'subjectAltName=DNS:elsewhere.internal']],
  ])('is %s when another program made it so, whatever its subject', async (reason, extensions) => {
    const file = join(await temporaryFolder(), 'key.pem');
    await writeFile(file, keys.privateKey.export({ type: 'pkcs8', format: 'pem' }));
    const foreign = openssl(
      ...['req', '-x509', '-key', file, '-subj', `/CN=${LOCAL_HOST}`, '-days', '7000'],
      ...extensions.flatMap(extension => ['-addext', extension]),
    );
    expect(inspectInstallationCertificate(foreign, keys, NOW)).toEqual({ usable: false, reason });
  });
});

/** The certificate with damage at the end of one of its parts. */
function withLastByteChanged(part: Buffer): string {
  const der = new X509Certificate(pem).raw;
  // The part must occur in the certificate, for an index of -1 would lead to an unrelated byte.
  // For the whole certificate the index is 0 and this is its last byte.
  const at = der.indexOf(part) + part.length - 1;
  // Flipping one bit changes the byte whatever it was and leaves the length fields alone, so the
  // result can still be parsed.
  der.writeUInt8(der.readUInt8(at) ^ 1, at);
  return new X509Certificate(der).toString();
}

/**
 * The public key in the form in which a certificate holds it, so that its bytes can be found
 * there.
 */
function spki(): Buffer {
  return keys.publicKey.export({ type: 'spki', format: 'der' });
}

/**
 * Fails the test unless openssl ends with 0 and an empty stderr, so a call whose output is ignored
 * is still a check. If openssl cannot be started, the status is null and the test fails as well.
 */
function openssl(...args: string[]): string {
  const { stdout, stderr, status } = spawnSync('openssl', args, { encoding: 'utf8' });
  expect([status, stderr]).toEqual([0, '']);
  return stdout;
}
