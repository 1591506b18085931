import type { InterfaceLanguage } from '../interface-language.ts';

export const LANGUAGE_DIRECTION: Readonly<Record<InterfaceLanguage, 'rtl' | 'ltr'>> = Object.freeze(
  { he: 'rtl', en: 'ltr', ar: 'rtl' },
);

/** Each language named in itself, for whoever reads no other. */
export const LANGUAGE_NAMES: Readonly<Record<InterfaceLanguage, string>> = Object.freeze({
  he: 'עברית',
  en: 'English',
  ar: 'العربية',
});

const BY_TAG: Readonly<Record<string, InterfaceLanguage>> = {
  he: 'he',
  iw: 'he',
  ar: 'ar',
  en: 'en',
};

/** The first of the person's languages that the shell speaks, else English. */
export function shellLanguageFrom(preferred: readonly string[]): InterfaceLanguage {
  for (const tag of preferred) {
    const language = BY_TAG[tag.split(/[-_]/, 1)[0]?.toLowerCase() ?? ''];
    if (language) return language;
  }
  return 'en';
}
