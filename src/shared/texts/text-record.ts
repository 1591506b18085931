import type { InterfaceLanguage } from '../interface-language.ts';

/** One text in every language of the shell, with the same placeholders in each. */
export type TextRecord = Readonly<Record<InterfaceLanguage, string>>;

/** Stands in every row of the tables, so it is as short as a quotation mark. */
export function p(he: string, en: string, ar: string): TextRecord {
  return Object.freeze({ he, en, ar });
}

const PLACEHOLDER = /\{([a-z]+)\}/g;

/** What takes the places of a text's placeholders, by their names. */
export type Values = Readonly<Record<string, string | number>>;

/** A placeholder without a value stays as written; what is put in is not read again. */
export function fill(text: string, values: Values = {}): string {
  return text.replace(PLACEHOLDER, (written, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : written,
  );
}

/** A name or an address keeps its own direction and leaves that of the sentence alone. */
export function isolated(values: Values): Values {
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, `\u2068${value}\u2069`]),
  );
}
