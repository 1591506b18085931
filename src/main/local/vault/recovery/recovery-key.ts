import { randomBytes } from 'node:crypto';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { westernDigits } from '../../../../shared/western-digits.ts';
import { LocalShellError } from '../shell-error.ts';

/**
 * A recovery key is 150 random bits and a 10-bit check, written as 32 letters and digits in groups
 * of four. Text and bits live in buffers, so that their holder can wipe them.
 */
export function generateRecoveryKey() {
  const material = randomBytes(MATERIAL_BYTES);
  clearUnusedBits(material);
  return { material, text: formatRecoveryKeyMaterial(material) };
}

export function formatRecoveryKeyMaterial(material: Uint8Array): Buffer {
  if (material.length !== MATERIAL_BYTES || readBits(material, DATA_BITS, 2) !== 0) {
    throw new Error('Recovery key material must be 150 bits in 19 bytes.');
  }
  const word = Buffer.alloc(WORD_BYTES);
  try {
    word.set(material);
    writeBits(word, DATA_BITS, CHECK_BITS, checkOf(material));
    const text = Buffer.alloc(SYMBOLS + SYMBOLS / GROUP - 1, '-');
    for (let symbol = 0; symbol < SYMBOLS; symbol += 1) {
      const letter = ALPHABET.charCodeAt(readBits(word, symbol * SYMBOL_BITS, SYMBOL_BITS));
      text[symbol + Math.floor(symbol / GROUP)] = letter;
    }
    return text;
  } finally {
    wipe(word);
  }
}

/** Forgives case, separators, look-alikes and Arabic digits; the caller wipes the material. */
export function parseRecoveryKey(typed: unknown): Buffer {
  const word = Buffer.alloc(WORD_BYTES);
  try {
    if (!readSymbols(typed, word)) throw new LocalShellError('LOCAL_RECOVERY_KEY_MALFORMED');
    const material = Buffer.from(word.subarray(0, MATERIAL_BYTES));
    clearUnusedBits(material);
    if (checkOf(material) !== readBits(word, DATA_BITS, CHECK_BITS)) {
      wipe(material);
      throw new LocalShellError('LOCAL_RECOVERY_KEY_MISTYPED');
    }
    return material;
  } finally {
    wipe(word);
  }
}

export const MATERIAL_BYTES = 19;
const WORD_BYTES = 20;
const DATA_BITS = 150;
const CHECK_BITS = 10;
const SYMBOL_BITS = 5;
const SYMBOLS = 32;
const GROUP = 4;
const MOST_TYPED = 256;

/** Without I, L, O and U, which are easily misread. */
const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const VALUES: ReadonlyMap<string, number> = new Map([
  ...[...ALPHABET].flatMap((letter, value): [string, number][] => [
    [letter, value],
    [letter.toLowerCase(), value],
  ]),
  ...[...'Oo'].map((letter): [string, number] => [letter, 0]),
  ...[...'IiLl'].map((letter): [string, number] => [letter, 1]),
]);

/** Hyphens, dashes and the minus sign, white space, and characters that show nothing. */
const SEPARATOR = /^[-\u00AD\u2010-\u2015\u2212\uFE58\uFE63\uFF0D\u200B-\u200D\u2060\s]$/u;

function readSymbols(typed: unknown, word: Buffer): boolean {
  if (typeof typed !== 'string' || typed.length > MOST_TYPED) return false;
  let symbols = 0;
  for (const character of westernDigits(typed.normalize('NFKC'))) {
    if (SEPARATOR.test(character)) continue;
    const value = VALUES.get(character);
    if (value === undefined || symbols === SYMBOLS) return false;
    writeBits(word, symbols * SYMBOL_BITS, SYMBOL_BITS, value);
    symbols += 1;
  }
  return symbols === SYMBOLS;
}

/** CRC-10 over the data bits alone. */
function checkOf(material: Uint8Array): number {
  let register = 0;
  for (let bit = 0; bit < DATA_BITS; bit += 1) {
    const feedback = (register >> 9) ^ readBits(material, bit, 1);
    register = ((register << 1) & 0x3ff) ^ (feedback === 1 ? 0x233 : 0);
  }
  return register;
}

/** Bits count from the most significant one of the first byte. */
function readBits(bytes: Uint8Array, from: number, count: number): number {
  let value = 0;
  for (let bit = from; bit < from + count; bit += 1) {
    value = (value << 1) | (((bytes[bit >> 3] ?? 0) >> (7 - (bit & 7))) & 1);
  }
  return value;
}

/** Into zeroed bytes. */
function writeBits(bytes: Buffer, from: number, count: number, value: number): void {
  for (let at = 0; at < count; at += 1) {
    const bit = from + at;
    const set = (value >> (count - 1 - at)) & 1;
    bytes[bit >> 3] = (bytes[bit >> 3] ?? 0) | (set << (7 - (bit & 7)));
  }
}

function clearUnusedBits(material: Buffer): void {
  material[MATERIAL_BYTES - 1] = (material[MATERIAL_BYTES - 1] ?? 0) & 0xfc;
}
