import { oneOf } from './strict-read.ts';

/** The languages in which the application speaks to the person. */
export const INTERFACE_LANGUAGES = Object.freeze(['he', 'en', 'ar'] as const);

export type InterfaceLanguage = (typeof INTERFACE_LANGUAGES)[number];

export const isInterfaceLanguage = oneOf(INTERFACE_LANGUAGES);
