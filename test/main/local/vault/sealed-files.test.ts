/*
 * Checks the one-line envelope in which a secret is stored, and the test a key store must pass
 * before its seal is used. An envelope has two layers: an outer digest that anyone can compute,
 * and sealed content that repeats purpose, installation and value with a check of its own. The
 * tests harm one layer at a time and expect the failure that tells a caller what happened. The key
 * store tests replace single methods of a working store in memory and expect sealVerified to
 * notice.
 */
import { createHash } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { type KeyStore, sealVerified } from '../../../../src/main/local/vault/key-store.ts';
import { sealedEnvelopes } from '../../../../src/main/local/vault/sealed-line.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';

const HERE = '9b1f4c1e-2f64-4a52-8a39-0c5b7d0c1a11';
const ELSEWHERE = '00000000-2f64-4a52-8a39-0c5b7d0c1a11';
const SECRET = Buffer.from('a secret of some length');

const { buildEnvelope, parseEnvelope, readSealed } = sealedEnvelopes({
  format: 'test-sealed',
  purposes: ['first', 'second'],
  maxBytes: 4096,
});

/**
 * The store comes back with the text, so that a test opens it with the store that sealed it.
 */
function sealed(keyStore: KeyStore = memoryKeyStore()) {
  return { keyStore, text: buildEnvelope(keyStore, 'first', HERE, SECRET, Date.UTC(2026, 0, 1)) };
}

function digestOf(...texts: string[]) {
  // The zero character between the parts keeps their borders in the digest: 'ab', 'c' and 'a',
  // 'bc' give different results. The order of the parts counts too.
  return createHash('sha256').update(texts.join('\0')).digest('base64');
}

/** The envelope with other members and a digest that fits them again. */
function forged(text: string, change: Record<string, unknown>) {
  // Spreading a change over existing members keeps their places, so the values still come in the
  // order the digest expects.
  const { digest: _, ...members } = { ...JSON.parse(text), ...change };
  return JSON.stringify({ ...members, digest: digestOf(...Object.values(members).map(String)) });
}

describe('a sealed file', () => {
  it('is one line in its lasting form and opens to the secret', () => {
    const { keyStore, text } = sealed();
    const line = JSON.parse(text);
    expect(text).toBe(`${JSON.stringify(line)}\n`);
    expect(Object.keys(line).join()).toBe(
      'format,version,purpose,installationId,sealedBy,createdAt,sealed,digest',
    );
    const { format, purpose, installationId, sealedBy, createdAt } = line;
    expect(line.digest).toBe(
      digestOf(format, '1', purpose, installationId, sealedBy, createdAt, line.sealed),
    );
    // The sealed content names purpose and installation again. That is what gives away an envelope
    // whose outer members were rewritten together with the digest.
    const inner = JSON.parse(keyStore.open(Buffer.from(line.sealed, 'base64')));
    expect(inner).toEqual({
      v: 1,
      purpose: 'first',
      installationId: HERE,
      value: SECRET.toString('base64'),
      check: digestOf('first', HERE, SECRET.toString('base64')),
    });
    // A member that the digest does not cover is ignored, so a file with additions stays readable.
    const more = Buffer.from(JSON.stringify({ ...line, later: true }));
    expect(readSealed(keyStore, more, 'first', HERE)).toMatchObject({ ok: true, value: SECRET });
  });

  // The first changes break the form, the outer digest or the size; blanks at the end would be
  // valid JSON, so the limit of 4096 bytes has to refuse them. The forged ones have a fitting
  // digest and fail further in: at the repeated purpose or place, or at the key store.
  it.each<[string, string, (text: string) => string]>([
    ['damaged', 'cut short', text => text.slice(0, -9)],
    ['damaged', 'a list', () => '[]'],
    ['damaged', 'moved to another purpose', text => text.replace('"first"', '"second"')],
    ['damaged', 'its version as text', text => text.replace('"version":1', '"version":"1"')],
    ['damaged', 'too long', text => text + ' '.repeat(4096)],
    ['damaged', 'forged for another purpose', text => forged(text, { purpose: 'second' })],
    ['damaged', 'forged for another place', text => forged(text, { installationId: ELSEWHERE })],
    ['unopenable', 'forged content', text => forged(text, { sealed: 'AAAA' })],
  ])('is %s when %s', (failure, _, harm) => {
    const { keyStore, text } = sealed();
    const bytes = Buffer.from(harm(text));
    // Asks for the purpose the envelope itself claims, and for no particular installation, so that
    // the answer is not merely that the file lies in the wrong place.
    const purpose = parseEnvelope(bytes)?.purpose ?? 'first';
    expect(readSealed(keyStore, bytes, purpose, null)).toEqual({ ok: false, failure });
  });

  it('tells a file in the wrong place from one that cannot be opened', () => {
    const { keyStore, text } = sealed();
    const bytes = Buffer.from(text);
    const read = (...place: ['first' | 'second', string]) => readSealed(keyStore, bytes, ...place);
    expect(readSealed(keyStore, null, 'first', HERE)).toMatchObject({ failure: 'absent' });
    expect(read('second', HERE)).toMatchObject({ failure: 'wrong-slot' });
    expect(read('first', ELSEWHERE)).toMatchObject({ failure: 'wrong-installation' });
    // While the store still reports itself available, a refusal to open is put down to the file.
    keyStore.open = () => {
      throw new Error('refused');
    };
    expect(read('first', HERE)).toMatchObject({ failure: 'unopenable' });
    // Available at the first question and gone at the second: the store vanished during the
    // reading. That is thrown, not returned as a failure, so that the file is not blamed.
    let asked = 0;
    keyStore.status = () => (++asked === 1 ? 'available' : 'unavailable');
    expect(() => read('first', HERE)).toThrow(
      expect.objectContaining({ code: 'LOCAL_KEYSTORE_UNAVAILABLE' }),
    );
  });
});

describe('a key store', () => {
  const text = 'something to protect';
  const lying = (lie: Partial<KeyStore>): KeyStore => ({ ...memoryKeyStore(), ...lie });

  // In the last case the store opens to the right text, so only the eight marker bytes found in
  // the seal betray it.
  it.each<[string, KeyStore, (string | Uint8Array)[]]>([
    ['gives the text back as it is', lying({ seal: plain => Buffer.from(plain) }), []],
    ['gives nothing', lying({ seal: () => new Uint8Array() }), []],
    ['opens to another text', lying({ open: () => 'something else' }), []],
    [
      'leaves a secret open in the seal',
      lying({ seal: () => Buffer.from('>>12345678<<'), open: () => text }),
      [Buffer.from('12345678')],
    ],
  ])('that %s is not used', (_, keyStore, markers) => {
    expect(() => sealVerified(keyStore, text, markers)).toThrow(
      expect.objectContaining({ code: 'LOCAL_KEYSTORE_FAILED_SELF_CHECK' }),
    );
  });

  it('may by chance repeat a few bytes', () => {
    // Seven marker bytes in the seal are let pass, one fewer than the eight refused above. The
    // result is the seal itself: 2 + 7 + 2 = 11 bytes.
    const keyStore = lying({ seal: () => Buffer.from('>>1234567<<'), open: () => text });
    expect(sealVerified(keyStore, text, ['1234567'])).toHaveLength(11);
  });
});
