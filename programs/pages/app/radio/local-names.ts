import type { InterfaceLanguage } from '../../../../src/shared/interface-language.ts';
import { STYLE_TEXTS } from '../../../../src/shared/texts/page/radio.ts';
import { plain } from '../../../shared/find-text.ts';

const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];

export type LocalNames = ReturnType<typeof localNames>;

/** What the directory knows by codes and English tags, as the person calls it. */
export function localNames(language: InterfaceLanguage) {
  const shown = new Intl.DisplayNames(language, { type: 'region' });
  let codes: ReadonlyMap<string, string> | null = null;
  const styles = Object.entries(STYLE_TEXTS).map(([tag, names]) => [tag, names[language]] as const);
  const styleByTag = new Map(styles);
  // Who writes English has the tags themselves, and there may be more to them than one word.
  const tagByStyle = new Map(
    language === 'en' ? [] : styles.map(([tag, name]) => [plainName(name), tag]),
  );
  return Object.freeze({
    ofCountry: (code: string) => shown.of(code) ?? code,
    ofStyle: (tag: string) => styleByTag.get(tag) ?? tag,
    /** Null when no country is called so, in the person's language or in English. */
    countryCalled(name: string): string | null {
      codes ??= codesByName([language, 'en']);
      return codes.get(plainName(name)) ?? null;
    },
    /** The tag of the first known style among the words, or else the words themselves. */
    tagFor: (words: string) =>
      plainName(words)
        .split(' ')
        .map(word => tagByStyle.get(word))
        .find(tag => tag !== undefined) ?? words,
  });
}

function codesByName(languages: readonly string[]): ReadonlyMap<string, string> {
  const codes = LETTERS.flatMap(first => LETTERS.map(second => first + second))
    // A country that is no more has the name of the one that took its place.
    .filter(code => new Intl.Locale(`und-${code}`).region === code);
  const byName = new Map<string, string>();
  for (const language of languages) {
    for (const style of ['long', 'short'] as const) {
      const names = new Intl.DisplayNames(language, { type: 'region', style, fallback: 'none' });
      for (const code of codes) {
        const name = names.of(code);
        if (name !== undefined) byName.set(plainName(name), code);
      }
    }
  }
  return byName;
}

/** As people type, with whatever dash or apostrophe. */
function plainName(name: string): string {
  return plain(name)
    .replace(/\p{Pd}/gu, ' ')
    .replace(/\p{P}/gu, '');
}
