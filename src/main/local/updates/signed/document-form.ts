import { deepFreeze } from '../../../../shared/deep-freeze.ts';
import { type Guard, hasExactly, UTF8 } from '../../../../shared/strict-read.ts';
import { type LocalUpdateCode, LocalUpdateError } from '../update-error.ts';
import { parseStrictJson } from './strict-json.ts';

/** Gives back what a value says, or throws the place of the first thing that breaks its form. */
type Reader<T> = (value: unknown, place: string) => T;

type Readers = Readonly<Record<string, Reader<unknown>>>;
type Read<Members extends Readers> = {
  readonly [Name in keyof Members]: ReturnType<Members[Name]>;
};

/** Thrown inside a form only: whoever reads by it gives the place their own code. */
class Misformed extends Error {
  readonly place: string;

  constructor(place: string) {
    super(`misformed: ${place}`);
    this.place = place;
  }
}

/** Reads a whole document from its bytes. */
export function readDocument<T>(
  bytes: Uint8Array,
  { code, maxDepth, form }: { code: LocalUpdateCode; maxDepth: number; form: Reader<T> },
): T {
  const text = orRefuse(() => UTF8.decode(bytes), code, 'utf-8');
  const value = orRefuse(() => parseStrictJson(text, { maxDepth }), code, 'json');
  return readPart(value, { code, form, place: '' });
}

/** Reads a part of a document that was parsed already. */
export function readPart<T>(
  value: unknown,
  { code, form, place }: { code: LocalUpdateCode; form: Reader<T>; place: string },
): T {
  try {
    return deepFreeze(form(value, place));
  } catch (error) {
    if (error instanceof Misformed) throw new LocalUpdateError(code, error.place || 'members');
    throw error;
  }
}

interface Rules<Members extends Readers> {
  /** Judged as soon as its member was read: it sees that one and those above it, no others. */
  readonly rules?: { readonly [Name in keyof Members]?: (read: Read<Members>) => boolean };
  /** The member that is named where the record as a whole isn't one of this form. */
  readonly named?: keyof Members & string;
}

/** A record of exactly these members, read and refused in their order. */
export function form<const Members extends Readers>(
  members: Members,
  { rules = {}, named }: Rules<Members> = {},
): Reader<Read<Members>> {
  const names: readonly (keyof Members & string)[] = Object.keys(members);
  return (value, place) => {
    const inside = (name: string) => (place === '' ? name : `${place}.${name}`);
    if (!hasExactly(value, names)) throw new Misformed(named ? inside(named) : place);
    const read = {} as { -readonly [Name in keyof Members]: ReturnType<Members[Name]> };
    for (const name of names) {
      read[name] = members[name]?.(value[name], inside(name)) as ReturnType<Members[typeof name]>;
      if (rules[name]?.(read) === false) throw new Misformed(inside(name));
    }
    return read;
  };
}

/** A list whose items are read in their order; `name` tells those apart that may stand only once. */
export function list<T>(
  item: Reader<T>,
  { least = 0, most, name }: { least?: number; most: number; name?: (item: T) => string },
): Reader<readonly T[]> {
  return (value, place) => {
    if (!Array.isArray(value) || value.length < least || value.length > most) {
      throw new Misformed(place);
    }
    const items = value.map((one, index) => item(one, `${place}.${index}`));
    if (name && new Set(items.map(name)).size < items.length) throw new Misformed(place);
    return items;
  };
}

/** A value taken as it stands. */
export function is<T>(guard: Guard<T>): Reader<T> {
  return (value, place) => {
    if (!guard(value)) throw new Misformed(place);
    return value;
  };
}

export function like(pattern: RegExp): Reader<string> {
  return is((value): value is string => typeof value === 'string' && pattern.test(value));
}

/** A value that is read into something else; null says that it can't be. */
export function by<T>(read: (value: unknown) => T | null): Reader<T> {
  return (value, place) => {
    const result = read(value);
    if (result === null) throw new Misformed(place);
    return result;
  };
}

export function orNull<T>(reader: Reader<T>): Reader<T | null> {
  return (value, place) => (value === null ? null : reader(value, place));
}

/** Tells whether a name comes for the first time. */
export function firstTime(): (name: string) => boolean {
  const seen = new Set<string>();
  return name => {
    const isNew = !seen.has(name);
    seen.add(name);
    return isNew;
  };
}

function orRefuse<T>(read: () => T, code: LocalUpdateCode, detail: string): T {
  try {
    return read();
  } catch {
    throw new LocalUpdateError(code, detail);
  }
}
