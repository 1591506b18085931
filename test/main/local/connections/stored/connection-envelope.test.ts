/*
 * Checks the sealed file of a connection, which has two layers: an outer line with a digest, and
 * an inner one, sealed by the key store, that holds the record encrypted under the installation's
 * key. The helper sealed makes a file, forged changes its inner layer and mends the digests, and
 * open reads the result. The tests fix the lasting form of the file, the name given to each
 * failure, and what happens while the key store cannot be used.
 */
import { createHash } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import {
  openConnectionEnvelope,
  sealConnectionEnvelope,
} from '../../../../../src/main/local/connections/stored/connection-envelope.ts';
import { memoryKeyStore } from '../../../../support/memory-key-store.ts';

const HERE = '9b1f4c1e-2f64-4a52-8a39-0c5b7d0c1a11';
const ELSEWHERE = '00000000-2f64-4a52-8a39-0c5b7d0c1a11';
const KIND = { format: 'test-connection', version: 1, purpose: 'mine', maxFileBytes: 4096 };
const OTHER = { ...KIND, purpose: 'yours' };
const KEY = Buffer.alloc(32, 7);
const TOKEN = 'a-refresh-token-of-some-length';
const RECORD = { address: 'noa@example.com', refreshToken: TOKEN };

function sealed(kind = KIND, installationId = HERE, key = KEY) {
  // Each call makes a new key store from the same bytes, so a file from one call opens with the
  // store of another. The default store of open relies on that.
  const keyStore = memoryKeyStore(Buffer.alloc(32, 1));
  // With a fixed time, two files of the same record can differ only through what is random in the
  // sealing.
  const now = Date.UTC(2026, 0, 1);
  const text = sealConnectionEnvelope(kind, keyStore, key, installationId, RECORD, [TOKEN], now);
  return { keyStore, text };
}

function open(text: string | null, keyStore = sealed().keyStore) {
  return openConnectionEnvelope(
    KIND,
    keyStore,
    KEY,
    HERE,
    text === null ? null : Buffer.from(text),
  );
}

/**
 * The zero byte keeps the fields apart: without it, "ab" and "c" would give the same digest as "a"
 * and "bc".
 */
const digestOf = (...texts: unknown[]) =>
  createHash('sha256').update(texts.join('\0')).digest('base64');

/** The file with another seal around the changed inner layer, and all digests right again. */
function forged(change: (inner: Record<string, string>) => Record<string, unknown>) {
  const { keyStore, text } = sealed();
  const { digest: _, sealed: seal, ...line } = JSON.parse(text);
  // The old check is taken out, because it covers the values that are about to change.
  const { check: __, ...inner } = JSON.parse(keyStore.open(Buffer.from(seal, 'base64')));
  const changed = change(inner);
  const { purpose, installationId, iv, data, tag } = changed;
  const check = digestOf(purpose, installationId, iv, data, tag);
  // The digest is taken over the values in the order of the file. Both sealed and digest were
  // removed from the line, so adding sealed here puts it last, where it belongs.
  const again = { ...line, sealed: keyStore.seal(JSON.stringify({ ...changed, check })) };
  again.sealed = Buffer.from(again.sealed).toString('base64');
  return JSON.stringify({ ...again, digest: digestOf(...Object.values(again)) });
}

describe("a connection's sealed file", () => {
  it('is one line in its lasting form, new at every sealing, and opens to the record', () => {
    const { keyStore, text } = sealed();
    const line = JSON.parse(text);
    expect(text).toBe(`${JSON.stringify(line)}\n`);
    // The order of the names matters as much as the names, since the digest below is computed over
    // the values in this order.
    expect(Object.keys(line).join()).toBe(
      'format,version,purpose,installationId,sealedBy,createdAt,sealed,digest',
    );
    const { digest, ...covered } = line;
    expect(digest).toBe(digestOf(...Object.values(covered)));
    const inner = JSON.parse(keyStore.open(Buffer.from(line.sealed, 'base64')));
    expect(Object.keys(inner).join()).toBe('v,purpose,installationId,iv,data,tag,check');
    expect(inner.check).toBe(digestOf('mine', HERE, inner.iv, inner.data, inner.tag));
    expect(JSON.stringify(inner)).not.toContain(TOKEN);
    // The same record sealed again at the same time must give another text, and both must open.
    const again = sealed().text;
    expect(again).not.toBe(text);
    for (const file of [text, again]) expect(open(file)).toEqual({ kind: 'ok', record: RECORD });
  });

  // The order of the checks shows in these rows: a file that is both misplaced and damaged is
  // called damaged, so wrong-slot and wrong-installation are said of intact files. The forged ones
  // have correct digests and fail later: an inner purpose that contradicts the outer one is
  // damage, while changed ciphertext is merely unopenable.
  it.each<[string, string, () => string]>([
    ['damaged', 'empty', () => ''],
    ['damaged', 'a list', () => '[]'],
    ['damaged', 'too long', () => sealed().text + ' '.repeat(4096)],
    ['damaged', 'one that says more', () => sealed().text.replace('{', '{"later":true,')],
    ['damaged', 'of a later version', () => sealed({ ...KIND, version: 2 }).text],
    ['damaged', 'dated otherwise', () => sealed().text.replace('2026-01', '2025-01')],
    ['damaged', 'misplaced and damaged', () => sealed(OTHER).text.replace('2026-01', '2025-01')],
    ['damaged', 'with a longer nonce', () => forged(inner => ({ ...inner, iv: inner.data }))],
    ['damaged', 'of two places', () => forged(inner => ({ ...inner, purpose: 'yours' }))],
    ['wrong-slot', "another provider's", () => sealed(OTHER).text],
    ['wrong-installation', "another installation's", () => sealed(KIND, ELSEWHERE).text],
    ['unopenable', 'under another key', () => sealed(KIND, HERE, Buffer.alloc(32, 8)).text],
    ['unopenable', 'of changed content', () => forged(inner => ({ ...inner, data: inner.tag }))],
  ])('is %s when it is %s', (failure, _, file) => {
    expect(open(file())).toEqual({ kind: 'unreadable', failure });
  });

  it('is not taken for damaged while the key store is away', () => {
    const { keyStore, text } = sealed();
    const misplaced = sealed(OTHER).text;
    // A missing or misplaced file is recognised without the key store. An intact one needs it, so
    // a weak store throws instead of reporting the file as unreadable, and the caller does not
    // take a passing state for a lost connection.
    keyStore.protection = 'weak';
    expect(open(null, keyStore)).toEqual({ kind: 'absent' });
    expect(open(misplaced, keyStore)).toMatchObject({ failure: 'wrong-slot' });
    expect(() => open(text, keyStore)).toThrow(
      expect.objectContaining({ code: 'LOCAL_KEYSTORE_WEAK' }),
    );
    keyStore.protection = 'available';
    // Here the store works again but its key is gone, which waiting does not mend, so the answer
    // is a failure and not an exception.
    keyStore.loseKey();
    expect(open(text, keyStore)).toMatchObject({ failure: 'unopenable' });
  });
});
