import type { InterfaceLanguage } from '../../../shared/interface-language.ts';

/** What a person types to confirm that the whole workspace goes. */
export const REMOVAL_WORD: Readonly<Record<InterfaceLanguage, string>> = Object.freeze({
  he: 'מחיקה',
  en: 'delete',
  ar: 'حذف',
});
