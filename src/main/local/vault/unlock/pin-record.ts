/*
 * Keeps a PIN as a salted scrypt hash with the cost that made it, stored as JSON, and checks a PIN
 * against it. The stored cost travels with the record into each check, so older records still
 * match after the current cost is raised, and hasCurrentCost tells which ones differ.
 */
import { type ScryptOptions, scrypt } from 'node:crypto';
import { promisify } from 'node:util';
import { base64Of } from '../../../../shared/canonical-base64.ts';
import { sameSecret, wipe } from '../../../../shared/secret-bytes.ts';
import { isString, oneOf, parseJson, readRecord, whole } from '../../../../shared/strict-read.ts';

interface KdfCost {
  readonly n: number;
  readonly r: number;
  readonly p: number;
}

/** What is kept of a PIN. */
export interface PinRecord {
  readonly cost: KdfCost;
  readonly salt: Buffer;
  readonly hash: Buffer;
}

export type Derive = (secret: Buffer, salt: Buffer, cost: KdfCost) => Promise<Buffer>;

/** Every guess costs 128 MiB and a good part of a second. */
export const PIN_KDF: KdfCost = Object.freeze({ n: 131_072, r: 8, p: 1 });
export const SALT_BYTES = 16;

/** Runs off the event loop. */
export const scryptDerive: Derive = (secret, salt, { n, r, p }) =>
  scryptAsync(secret, salt, HASH_BYTES, { N: n, r, p, maxmem: 256 * n * r });

export function pinRecordBytes({ cost, salt, hash }: PinRecord, now: number): Buffer {
  const record = {
    v: 1,
    kdf: 'scrypt',
    n: cost.n,
    r: cost.r,
    p: cost.p,
    salt: salt.toString('base64'),
    hash: hash.toString('base64'),
    setAt: new Date(now).toISOString(),
  };
  return Buffer.from(JSON.stringify(record));
}

/** Null for anything that is not exactly such a record, of a cost that a check can bear. */
export function readPinRecord(bytes: Buffer): PinRecord | null {
  const record = readRecord(parseJson(bytes), STORED);
  if (record === null) return null;
  const { n, r, p, salt, hash } = record;
  return {
    cost: { n, r, p },
    salt: Buffer.from(salt, 'base64'),
    hash: Buffer.from(hash, 'base64'),
  };
}

export async function matchesPin(
  { cost, salt, hash }: PinRecord,
  normalized: string,
  derive: Derive,
): Promise<boolean> {
  const pin = Buffer.from(normalized);
  let derived: Buffer | null = null;
  try {
    // A failed derivation rejects instead of answering false, so it is not mistaken for a wrong
    // PIN; derived is then still null when wiped.
    derived = await derive(pin, salt, cost);
    return sameSecret(derived, hash);
  } finally {
    wipe(pin, derived);
  }
}

export function hasCurrentCost({ cost }: PinRecord): boolean {
  return cost.n === PIN_KDF.n && cost.r === PIN_KDF.r && cost.p === PIN_KDF.p;
}

const HASH_BYTES = 32;

const scryptAsync = promisify<Buffer, Buffer, number, ScryptOptions, Buffer>(scrypt);

/**
 * The cost comes from the file, so it is bounded before scrypt runs: at most n = 262,144 with r =
 * 16, which takes 128 × n × r = 512 MiB. The n of PIN_KDF, 2^17, must stay in this list, or newly
 * written records could not be read back.
 */
const STORED = {
  v: oneOf([1]),
  kdf: oneOf(['scrypt']),
  n: oneOf([14, 15, 16, 17, 18].map(power => 2 ** power)),
  r: whole(1, 16),
  p: whole(1, 4),
  salt: base64Of(SALT_BYTES),
  hash: base64Of(HASH_BYTES),
  setAt: isString,
};
