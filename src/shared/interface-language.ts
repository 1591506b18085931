import { oneOf } from './strict-read.ts';

/** The languages in which the application speaks to the person. */
export const INTERFACE_LANGUAGES = Object.freeze(['he', 'en', 'ar'] as const);

export type InterfaceLanguage = (typeof INTERFACE_LANGUAGES)[number];

export const isInterfaceLanguage = oneOf(INTERFACE_LANGUAGES);

/** Numbers, dates and times: the same digits in every language, as its texts have them. */
export function numberLocale(language: string): string {
  return `${language}-u-nu-latn`;
}

export function dayAndHour(time: number | string, language: string): string {
  const format = { dateStyle: 'medium', timeStyle: 'short' } as const;
  return new Date(time).toLocaleString(numberLocale(language), format);
}
