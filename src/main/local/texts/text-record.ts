import type { InterfaceLanguage } from '../../../shared/interface-language.ts';

/** One text in every language of the shell, with the same placeholders in each. */
export type TextRecord = Readonly<Record<InterfaceLanguage, string>>;

/** Stands in every row of the tables, so it is as short as a quotation mark. */
export function p(he: string, en: string, ar: string): TextRecord {
  return Object.freeze({ he, en, ar });
}

const PLACEHOLDER = /\{([a-z]+)\}/g;

/** A placeholder without a value stays as written; what is put in is not read again. */
export function fill(text: string, values: Readonly<Record<string, string>> = {}): string {
  return text.replace(PLACEHOLDER, (written, name: string) =>
    Object.hasOwn(values, name) ? (values[name] ?? written) : written,
  );
}
