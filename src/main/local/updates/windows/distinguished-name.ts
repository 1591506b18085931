/**
 * Reads a certificate's subject as Windows writes it: types in upper case, each with its values in
 * their order. Null for any doubt, so that no value can pass for another element.
 */
export function parseDistinguishedName(
  text: string,
): ReadonlyMap<string, readonly string[]> | null {
  if (text.length > MAX_NAME_LENGTH) return null;
  const names = new Map<string, string[]>();
  const element = new RegExp(ELEMENT);
  let isMore = true;
  while (isMore) {
    const found = element.exec(text);
    if (!found) return null;
    const [, type = '', quoted, plain = '', separator] = found;
    const value = quoted?.replaceAll('""', '"') ?? plain.trim();
    const key = type.toUpperCase();
    names.set(key, [...(names.get(key) ?? []), value]);
    isMore = separator === ',';
  }
  return names;
}

const MAX_NAME_LENGTH = 2048;
/** A type, then a value that is quoted only where the quote follows at once, then a comma or the end. */
const ELEMENT = /\s*([a-z][a-z0-9.]*)\s*=(?:"((?:[^"]|"")*)" *|([^",]*))(,|$)/iy;
