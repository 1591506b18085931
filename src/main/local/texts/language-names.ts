import type { InterfaceLanguage } from '../../../shared/interface-language.ts';

export const LANGUAGE_DIRECTION: Readonly<Record<InterfaceLanguage, 'rtl' | 'ltr'>> = Object.freeze(
  { he: 'rtl', en: 'ltr', ar: 'rtl' },
);

/** Each language named in itself, for whoever reads no other. */
export const LANGUAGE_NAMES: Readonly<Record<InterfaceLanguage, string>> = Object.freeze({
  he: 'עברית',
  en: 'English',
  ar: 'العربية',
});
