/*
 * Pins down how an installation key is split into purpose keys and how it is kept for recovery.
 * Fixed inputs with known outputs hold the derivation, the written recovery key and the binary
 * record to their lasting form, while generated keys show that what is written can be read back. A
 * typed key is parsed into material, the material opens a decoded record, and the record's id is
 * what an acknowledgement must name before recovery counts as confirmed. The refusal codes matter
 * as much as the successes, since they keep typing mistakes, wrong keys, damage and later versions
 * apart.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import {
  deriveLocalKey,
  installationKeyId,
  type KeyPurpose,
} from '../../../../src/main/local/vault/purpose-keys.ts';
import {
  acknowledgementToJson,
  readAcknowledgedIds,
  readRecoveryRecordFile,
  recoveryRecordToJson,
  recoveryStateOf,
} from '../../../../src/main/local/vault/recovery/recovery-files.ts';
import {
  formatRecoveryKeyMaterial,
  generateRecoveryKey,
  parseRecoveryKey,
} from '../../../../src/main/local/vault/recovery/recovery-key.ts';
import {
  createRecoveryRecord,
  decodeRecoveryRecord,
  encodeRecoveryRecord,
  openWithRecoveryKey,
  recoveryRecordId,
} from '../../../../src/main/local/vault/recovery/recovery-record.ts';

/** Made by another program: what these give must never change, or no workspace opens again. */
const KEY = Buffer.from(Array.from({ length: 32 }, (_, at) => at));
const KEY_ID = 'PmrcHkkE44MU7neH7iDw5Q';
const MATERIAL = Buffer.from('0102030405060708090a0b0c0d0e0f101112fc', 'hex');
const TEXT = '0410-6105-0R3G-G28A-1C60-T3GF-208H-5ZSY';
/**
 * Holds KEY sealed for the recovery key TEXT and belongs to INSTALLATION, so these constants
 * change together or not at all.
 */
const RECORD = Buffer.from(
  'S0xSSwGbH0weL2RKUoo5DFt9DBoRAAABm3baqHs+atweSQTjgxTud4fuIPDlAAECAwQFBgcICQoLDvhzJmQfEB0B79dNVUDBPWgArEqUa+5S+Nzl/VMYEvfAtyXJVQz6PNveaxmPG9XC9ovX6Jcw3ug=',
  'base64',
);
const RECORD_ID = 'dPGdcajOWy8qkMtrWw4PpQ';
const INSTALLATION = '9b1f4c1e-2f64-4a52-8a39-0c5b7d0c1a11';

/**
 * Compares the code alone, so the wording of a message may change without breaking a test.
 */
const refusedWith = (code: string) => expect.objectContaining({ code });

describe('purpose keys', () => {
  // One installation key gives a different 32-byte key for each purpose listed. A changed value
  // here means that data under the old key is lost to the program.
  it.each<[KeyPurpose, string]>([
    ['database', '67e4d16d21ebea63bd32812e05c64759bf49d047e1fe66e88edaa1e6fe0516d1'],
    ['backup', '689515f6d86fbbb546dc06bbf92a02a7b78b1e6f55cb8d50f5ad02fc68e16f49'],
    ['fileStorage', '4f353b2f7bfea4fbfa39fe5fe44380cd90a3e8cb8f7fc6247703baab33f2f4ff'],
    ['sessionSigning', '96b1bf5682146cd3bf4a924212e708a8399bf9bebd232f19a11131da97cc8611'],
    ['fieldEncryption', '8b5cc53c8b33f3ce0c13e19d4af7b0bb0fadc7c7d7b14e84105053f859926d69'],
    ['internalSessionSigning', '5dd415837eca7eb45563fc74bbbbe26e1237a5731d8fbaf0c21696068447498f'],
    ['mailConnections', 'ef7bc1a86e584f8a7f9773f319a9856eeaed71077cd2565b8c94e742c8af91a1'],
    ['fileConnections', '9e42ec9baf16fbda0fc5ad9d8bf64add9a967a3e022279e874bfd61c760c31d5'],
  ])('%s', (purpose, key) => {
    expect(deriveLocalKey(KEY, purpose).toString('hex')).toBe(key);
  });

  it('come from a whole installation key only', () => {
    expect(installationKeyId(KEY)).toBe(KEY_ID);
    expect(() => installationKeyId(KEY.subarray(1))).toThrow('exactly 32 bytes');
    expect(() => deriveLocalKey(Buffer.alloc(33), 'backup')).toThrow('exactly 32 bytes');
  });
});

describe('a recovery key', () => {
  it('is written in one way and read in many', () => {
    expect(formatRecoveryKeyMaterial(MATERIAL).toString()).toBe(TEXT);
    // The same key as people may type it: without dashes, in full-width characters ('0' becomes
    // U+FF10), or with Arabic or Persian digits.
    const bare = TEXT.replaceAll('-', '');
    const wide = bare.replace(/./g, letter => String.fromCharCode(letter.charCodeAt(0) + 0xfee0));
    const arabic = bare.replace(/\d/g, digit => String.fromCharCode(0x660 + Number(digit)));
    const persian = bare.replace(/\d/g, digit => String.fromCharCode(0x6f0 + Number(digit)));
    // Every 0 becomes the letter o, the first 1 becomes l and the next one I, because the second
    // replace finds the first 1 that is still left.
    const misread = bare.replaceAll('0', 'o').replace('1', 'l').replace('1', 'I');
    // Lower case, with each dash turned into a space, an en dash, a soft hyphen, a zero-width
    // space and a line break.
    const apart = TEXT.toLowerCase().replaceAll('-', ' \u2013\u00ad\u200b\n');
    for (const typed of [TEXT, bare, wide, arabic, persian, misread, apart]) {
      expect(parseRecoveryKey(typed)).toEqual(MATERIAL);
    }
  });

  it('tells what is no key from one with a mistake at any place', () => {
    // One character too few, one too many and a letter the key never uses are malformed. The last
    // case is the right key with blanks up to 257 characters: blanks are skipped elsewhere, so
    // here it is the length that is refused.
    const malformed = [
      null,
      '',
      TEXT.slice(1),
      `${TEXT}0`,
      TEXT.replace('Z', 'U'),
      TEXT.padEnd(257),
    ];
    for (const typed of malformed) {
      expect(() => parseRecoveryKey(typed)).toThrow(refusedWith('LOCAL_RECOVERY_KEY_MALFORMED'));
    }
    const { text } = generateRecoveryKey();
    // Puts one wrong but permitted character at each place in turn. A 7 becomes 8 and anything
    // else becomes 7, so the character really changes, and the fresh copy keeps mistakes from
    // adding up.
    for (const [at, letter] of [...text.toString()].entries()) {
      if (letter === '-') continue;
      const mistyped = Buffer.from(text);
      mistyped.write(letter === '7' ? '8' : '7', at);
      expect(() => parseRecoveryKey(mistyped.toString())).toThrow(
        refusedWith('LOCAL_RECOVERY_KEY_MISTYPED'),
      );
    }
  });
});

describe('a recovery record', () => {
  const decoded = decodeRecoveryRecord(RECORD);
  // The last eight bytes of a record are the start of a SHA-256 over all bytes before them.
  // Renewing them lets a changed record get past the digest, so that the later checks are reached.
  const sealedAgain = (bytes: Buffer) => {
    const digest = createHash('sha256').update(bytes.subarray(0, -8)).digest().subarray(0, 8);
    return Buffer.concat([bytes.subarray(0, -8), digest]);
  };
  const changed = (at: number, ...values: number[]) => {
    const copy = Buffer.from(RECORD);
    copy.set(values, at);
    return copy;
  };

  it('gives the installation key back for its own recovery key only', () => {
    expect(openWithRecoveryKey(decoded, TEXT)).toEqual(KEY);
    expect(recoveryRecordId(decoded)).toBe(RECORD_ID);
    // Well formed, so it passes parsing and is refused only when the record is opened.
    const other = generateRecoveryKey().text.toString();
    expect(() => openWithRecoveryKey(decoded, other)).toThrow(
      refusedWith('LOCAL_RECOVERY_KEY_WRONG'),
    );
  });

  it('comes back from both of its forms', () => {
    const installationKey = randomBytes(32);
    const recoveryMaterial = generateRecoveryKey().material;
    // Both records share the installation key and recovery material, yet their ids must differ, or
    // an acknowledgement of one would confirm the other.
    const make = () =>
      createRecoveryRecord({
        installationKey,
        recoveryMaterial,
        installationId: randomUUID(),
        createdAt: Date.now(),
      });
    const record = make();
    const recordId = recoveryRecordId(record);
    expect(decodeRecoveryRecord(encodeRecoveryRecord(record))).toEqual(record);
    const file = Buffer.from(JSON.stringify(recoveryRecordToJson(record)));
    expect(readRecoveryRecordFile(file)).toEqual({ state: 'ok', record, recordId });
    expect(recoveryRecordId(make())).not.toBe(recordId);
  });

  it('tells damage from a later version', () => {
    const [damaged, later] = ['LOCAL_RECOVERY_RECORD_DAMAGED', 'LOCAL_RECOVERY_RECORD_UNSUPPORTED'];
    // A later version is believed only when the digest fits: byte 4 set to 2 is damage by itself
    // and unsupported once sealed again, even with another length. In the date case the eight
    // bytes from 21 hold 2^53 - 1, about 9.007e15, a whole number that is still exact but beyond
    // the 8.64e15 milliseconds a Date can hold.
    const cases: [string, unknown][] = [
      [damaged, null],
      [damaged, RECORD.subarray(0, 12)],
      [damaged, changed(60, 0xff)],
      [damaged, changed(4, 2)],
      [damaged, sealedAgain(changed(0, 0))],
      [damaged, sealedAgain(Buffer.concat([RECORD, Buffer.alloc(1)]))],
      // A time that fits the number but no date.
      [damaged, sealedAgain(changed(21, 0, 0x1f, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff))],
      [later, sealedAgain(changed(4, 2))],
      [later, sealedAgain(Buffer.concat([changed(4, 2), Buffer.alloc(40)]))],
    ];
    for (const [code, bytes] of cases) {
      expect(() => decodeRecoveryRecord(bytes)).toThrow(refusedWith(code));
    }
  });

  // The version is looked at first, so version 2 is unsupported even with a null nonce. Otherwise
  // one spelling counts: times need their milliseconds, ids take no padding and no capitals. A
  // well-formed time that is not the record's own is damage as well.
  it.each([
    ['unsupported', { version: 2, nonce: null }],
    ['damaged', { version: '1' }],
    ['damaged', { version: 1.5 }],
    ['damaged', { createdAt: '2026-01-01T00:00:00Z' }],
    ['damaged', { createdAt: '2026-01-01T00:00:00.124Z' }],
    ['damaged', { createdAt: '1969-12-31T23:59:59.999Z' }],
    ['damaged', { keyCheck: `${KEY_ID}==` }],
    ['damaged', { installationId: INSTALLATION.toUpperCase() }],
  ])('reads as %s with %j', (state, change) => {
    const json = JSON.stringify({ ...recoveryRecordToJson(decoded), ...change });
    expect(readRecoveryRecordFile(Buffer.from(json))).toEqual({ state });
  });

  it('is confirmed only by an acknowledgement that names it', () => {
    const reading = { state: 'ok', record: decoded, recordId: RECORD_ID } as const;
    const owner = { installationId: INSTALLATION, keyId: KEY_ID };
    // Goes through the written form, so a change is judged as it would be when read from a file.
    const acknowledged = (change: object) =>
      readAcknowledgedIds(
        Buffer.from(JSON.stringify({ ...acknowledgementToJson([RECORD_ID], 0), ...change })),
      );
    expect(recoveryStateOf(reading, acknowledged({}), owner)).toBe('confirmed');
    expect(recoveryStateOf(reading, acknowledged({ version: 2 }), owner)).toBe('unconfirmed');
    expect(recoveryStateOf(reading, acknowledged({ recordId: KEY_ID }), owner)).toBe('unconfirmed');
    // A sound record for another installation key is of no use here, whatever was acknowledged.
    // Likewise, below, an acknowledged id counts for nothing without a record.
    expect(recoveryStateOf(reading, [], { ...owner, keyId: RECORD_ID })).toBe('unusable');
    expect(recoveryStateOf({ state: 'absent' }, [RECORD_ID], owner)).toBe('none');
  });
});
