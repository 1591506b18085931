/** Tells whether a value has one exact form; nothing is converted. */
export type Guard<T> = (value: unknown) => value is T;
export type Guarded<G> = G extends Guard<infer T> ? T : never;
export type Fields = Readonly<Record<string, unknown>>;
export type Shape = Readonly<Record<string, Guard<unknown>>>;

/** What a reader of these members answers. */
export type Read<Required extends Shape, Optional extends Shape = Record<never, never>> = {
  readonly [K in keyof Required]: Guarded<Required[K]>;
} & { readonly [K in keyof Optional]?: Guarded<Optional[K]> };

/**
 * Reads a record from outside: exactly the named members, each of its form.
 * Answers a frozen copy, or null on any doubt; never a part of it.
 */
export function readRecord<Required extends Shape, Optional extends Shape = Record<never, never>>(
  value: unknown,
  required: Required,
  optional?: Optional,
): Read<Required, Optional> | null {
  return hasExactly(value, Object.keys(required), Object.keys(optional ?? {}))
    ? readMembers(value, required, optional)
    : null;
}

/** The same for a peer that may say more than is read here: its further members are left out. */
export function readMembers<Required extends Shape, Optional extends Shape = Record<never, never>>(
  value: unknown,
  required: Required,
  optional?: Optional,
): Read<Required, Optional> | null {
  if (!hasAll(value, Object.keys(required))) return null;
  const copy: Record<string, unknown> = {};
  for (const [name, guard] of Object.entries({ ...optional, ...required })) {
    const member = Object.hasOwn(value, name) ? value[name] : undefined;
    // Pages leave an optional member open by naming it undefined, which no JSON can say.
    if (member === undefined && !Object.hasOwn(required, name)) continue;
    if (!guard(member)) return null;
    copy[name] = member;
  }
  return Object.freeze(copy) as Read<Required, Optional>;
}

/** The same as a guard, for records inside records. */
export function record<Required extends Shape, Optional extends Shape = Record<never, never>>(
  required: Required,
  optional?: Optional,
): Guard<Read<Required, Optional>> {
  return (value): value is Read<Required, Optional> =>
    readRecord(value, required, optional) !== null;
}

/** What a JSON text or its UTF-8 bytes say; undefined, which no JSON says, for anything else. */
export function parseJson(source: string | Uint8Array): unknown {
  try {
    return JSON.parse(typeof source === 'string' ? source : UTF8.decode(source));
  } catch {
    return undefined;
  }
}

/** Throws at bytes that are no UTF-8, and leaves a mark at the beginning as a character. */
export const UTF8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });

/** Any object that is no list: what parsed JSON gives. */
export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** What is no record has no members: for options, which may be absent or anything. */
export function fieldsOf(value: unknown): Fields {
  return isRecord(value) ? value : {};
}

/** What a page may hand over: a record without a prototype of its own, so without hidden behaviour. */
export function isPlainRecord(value: unknown): value is Fields {
  if (!isRecord(value)) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype;
}

/** Every required member stands there, and none beside the required and optional ones. */
export function hasExactly(
  value: unknown,
  required: readonly string[],
  optional: readonly string[] = [],
): value is Fields {
  return (
    hasAll(value, required) &&
    Reflect.ownKeys(value).every(
      name => typeof name === 'string' && (required.includes(name) || optional.includes(name)),
    )
  );
}

function hasAll(value: unknown, names: readonly string[]): value is Fields {
  return isRecord(value) && names.every(name => Object.hasOwn(value, name));
}

/** Text of `least` to `most` UTF-16 code units, of a pattern where one is given. */
export function text(most: number, { least = 1, pattern = /^/ } = {}): Guard<string> {
  return (value): value is string =>
    typeof value === 'string' &&
    value.length >= least &&
    value.length <= most &&
    pattern.test(value);
}

export function whole(least: number, most: number = Number.MAX_SAFE_INTEGER): Guard<number> {
  return (value): value is number =>
    Number.isSafeInteger(value) && Number(value) >= least && Number(value) <= most;
}

export function between(least: number, most: number): Guard<number> {
  return (value): value is number => isFiniteNumber(value) && value >= least && value <= most;
}

export function oneOf<const T extends string | number | boolean | null>(
  values: readonly T[],
): Guard<T> {
  return (value): value is T => (values as readonly unknown[]).includes(value);
}

export function listOf<T>(
  guard: Guard<T>,
  most: number = Number.POSITIVE_INFINITY,
): Guard<readonly T[]> {
  return (value): value is readonly T[] =>
    Array.isArray(value) &&
    value.length <= most &&
    // Unlike `every`, this visits holes too.
    value.findIndex(item => !guard(item)) < 0;
}

/** The same, where each item stands once. */
export function distinctListOf<T>(guard: Guard<T>, most?: number): Guard<readonly T[]> {
  const isList = listOf(guard, most);
  return (value): value is readonly T[] => isList(value) && new Set(value).size === value.length;
}

export function nullable<T>(guard: Guard<T>): Guard<T | null> {
  return (value): value is T | null => value === null || guard(value);
}

export const isBoolean: Guard<boolean> = value => typeof value === 'boolean';
/** Empty or not, and however long. */
export const isString: Guard<string> = value => typeof value === 'string';
export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
export const isAnything: Guard<unknown> = (value): value is unknown => value !== undefined;

/** A pattern for `text`: one line of printable text, without the characters U+0000 to U+001F. */
export const WITHOUT_CONTROLS = /^[ -\uffff]*$/;
/** What could forge a line, or turn the direction of the text around it, where a text is shown. */
export const CONTROL_OR_DIRECTION = /[\p{Cc}\u061c\u200e\u200f\u2028-\u202e\u2066-\u2069]/u;
/** Another: a signed token, of three parts in base64url. */
export const SIGNED_TOKEN = /^[\w-]+\.[\w-]+\.[\w-]+$/;

export function stringOf(value: unknown): string | null {
  return isString(value) ? value : null;
}

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
const CODE = /^[A-Z][A-Z0-9_]*$/;
const INSTANT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\.\d{3}Z$/;
const BASE64URL = /^[A-Za-z0-9_-]*$/;
const SEXTETS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';

/** A UUID in lower case. */
export const isUuid = text(36, { pattern: UUID });

/** An upper-case code such as LOCAL_KEY_MISSING. */
export const isCode = text(64, { pattern: CODE });

/** An instant exactly as `toISOString` writes it. */
export const isInstant: Guard<string> = (value): value is string => {
  if (typeof value !== 'string' || !INSTANT.test(value)) return false;
  const time = Date.parse(value);
  return !Number.isNaN(time) && new Date(time).toISOString() === value;
};

export const isBytes: Guard<Uint8Array> = value => value instanceof Uint8Array;

export function bytesOf(length: number): Guard<Uint8Array> {
  return (value): value is Uint8Array => isBytes(value) && value.length === length;
}

/** Lower-case hexadecimal of exactly so many bytes. */
export function hexOf(bytes: number): Guard<string> {
  return text(bytes * 2, { least: bytes * 2, pattern: /^[0-9a-f]*$/ });
}

/** Unpadded base64url of exactly so many bytes, in its one canonical spelling. */
export function base64urlOf(bytes: number): Guard<string> {
  const length = Math.ceil((bytes * 4) / 3);
  // The last character's unused low bits must be zero, else two texts would name the same bytes.
  const step = [1, 16, 4][bytes % 3] ?? 1;
  return (value): value is string =>
    typeof value === 'string' &&
    value.length === length &&
    BASE64URL.test(value) &&
    (length === 0 || SEXTETS.indexOf(value.charAt(length - 1)) % step === 0);
}
