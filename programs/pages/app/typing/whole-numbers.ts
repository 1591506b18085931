/**
 * Only to be shown: else a line could end at the hyphen of a telephone number, and in an Arabic text its
 * parts would change places.
 */
export const withWholeNumbers = (text: string) =>
  text.replace(/\d+(?:-\d+)+/g, number => `\u2066${number.replaceAll('-', '-\u2060')}\u2069`);
