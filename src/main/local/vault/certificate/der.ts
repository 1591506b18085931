/** DER, as far as a certificate needs it: each encoder gives tag, length and content. */

export function encodeLength(length: number): Buffer {
  if (!Number.isInteger(length) || length < 0) throw new Error('Invalid DER length.');
  // Below 128 the length is its own single byte. From there on a first byte counts the length
  // bytes that follow it: 300 becomes 82 01 2c.
  if (length < 0x80) return Buffer.from([length]);
  const bytes = bigEndian(length);
  if (bytes.length > 4) throw new Error('DER length too large.');
  return Buffer.concat([Buffer.from([0x80 + bytes.length]), bytes]);
}

function derTlv(tag: number, content: Uint8Array): Buffer {
  return Buffer.concat([Buffer.from([tag]), encodeLength(content.length), content]);
}

export function derSequence(items: readonly Uint8Array[]): Buffer {
  return derTlv(0x30, Buffer.concat(items));
}

/** Takes the items in the order given. */
export function derSet(items: readonly Uint8Array[]): Buffer {
  // DER wants the elements of a SET OF sorted, which is left to the caller; a single item needs no
  // sorting.
  return derTlv(0x31, Buffer.concat(items));
}

/**
 * Bytes are read as big-endian. Leading zeros go, as DER wants the shortest form, but zero keeps
 * one byte, and so does an empty array: 0 becomes 02 01 00, and 128 becomes 02 02 00 80.
 */
export function derUnsignedInteger(value: number | Uint8Array): Buffer {
  if (typeof value === 'number' && !(Number.isSafeInteger(value) && value >= 0)) {
    throw new Error('Invalid DER integer.');
  }
  const bytes = typeof value === 'number' ? bigEndian(value) : value;
  const start = bytes.findIndex(byte => byte !== 0);
  const shortest = start === -1 ? Buffer.alloc(1) : bytes.subarray(start);
  // A set top bit would make the number negative.
  const sign = (shortest[0] ?? 0) >= 0x80 ? Buffer.alloc(1) : Buffer.alloc(0);
  return derTlv(0x02, Buffer.concat([sign, shortest]));
}

export function derOid(text: string): Buffer {
  const arcs = /^\d+(\.\d+)+$/.test(text) ? text.split('.').map(Number) : [];
  const [first = 3, second = 0, ...rest] = arcs;
  if (first > 2 || (first < 2 && second > 39) || !arcs.every(Number.isSafeInteger)) {
    throw new Error('Invalid OID.');
  }
  return derTlv(0x06, Buffer.concat([40 * first + second, ...rest].map(base128)));
}

export function derUtf8String(text: string): Buffer {
  return derTlv(0x0c, Buffer.from(text));
}

export function derOctetString(bytes: Uint8Array): Buffer {
  return derTlv(0x04, bytes);
}

/**
 * The content begins with the count of low bits in the last byte that carry nothing.
 */
export function derBitString(bytes: Uint8Array, unused = 0): Buffer {
  if (!isWholeUpTo(unused, 7)) throw new Error('Invalid unused bit count.');
  return derTlv(0x03, Buffer.concat([Buffer.from([unused]), bytes]));
}

export function derBoolean(value: boolean): Buffer {
  return derTlv(0x01, Buffer.from([value ? 0xff : 0x00]));
}

export function derExplicit(number: number, content: Uint8Array): Buffer {
  return derTlv(contextTag(0xa0, number), content);
}

/**
 * The context tag takes the place of the type's own tag, so the content is the bare value;
 * `derExplicit` wraps a whole encoded element instead.
 */
export function derImplicitPrimitive(number: number, content: Uint8Array): Buffer {
  return derTlv(contextTag(0x80, number), content);
}

/** Two-digit years reach to 2049; later ones are written in full. */
export function derTime(date: Date): Buffer {
  const time = date.getTime();
  if (Number.isNaN(time)) throw new Error('Invalid certificate time.');
  if (time % 1000 !== 0) throw new Error('Certificate times are whole seconds.');
  const year = date.getUTCFullYear();
  if (year < 1950 || year > 9999) throw new Error('Certificate year out of range.');
  const digits = date
    .toISOString()
    .replace(/\.000Z$/, 'Z')
    .replace(/[-:T]/g, '');
  // Noon on the first day of 2049 becomes 490101120000Z under tag 17; a year later it is
  // 20500101120000Z under tag 18.
  return year < 2050
    ? derTlv(0x17, Buffer.from(digits.slice(2)))
    : derTlv(0x18, Buffer.from(digits));
}

function contextTag(base: number, number: number): number {
  // All five low bits set, 31, would announce a tag number in further bytes, which a one-byte tag
  // can't carry.
  if (!isWholeUpTo(number, 30)) throw new Error('Invalid tag number.');
  return base + number;
}

function isWholeUpTo(value: number, most: number): boolean {
  return Number.isInteger(value) && value >= 0 && value <= most;
}

function bigEndian(value: number): Buffer {
  // Hex decoding drops an odd last digit, so a zero goes in front: 300 is `12c` and becomes
  // `012c`.
  const hex = value.toString(16);
  return Buffer.from(hex.padStart(hex.length + (hex.length % 2), '0'), 'hex');
}

/** Seven bits a byte; every byte but the last says that more follow. */
function base128(value: number): Buffer {
  // 840 splits into 6 and 72 and gives 86 48. Division is used because bit operations would cut
  // larger arcs to 32 bits.
  const groups = [value % 0x80];
  for (let rest = Math.floor(value / 0x80); rest > 0; rest = Math.floor(rest / 0x80)) {
    groups.unshift(0x80 + (rest % 0x80));
  }
  return Buffer.from(groups);
}
