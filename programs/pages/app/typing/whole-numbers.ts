const TELEPHONE = /(?<![\d:.,/-])(?:\+\d|\(?0\d)(?:[ ()-]{0,2}\d){7,12}(?![:.,/-]?\d)/g;

/** Else a line could end within a date or a telephone number. */
export const unbroken = (text: string) => text.replace(/(?<=\d)-(?=\d)/g, '-\u2060');

/**
 * Only to be shown: in an Arabic text the parts of a telephone number would change places. Hours and days
 * run from right to left there, as people read them.
 */
export const withWholeNumbers = (text: string) =>
  unbroken(text.replace(TELEPHONE, '\u2066$&\u2069'));
