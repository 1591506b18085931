/** Else a line could end within a date or a telephone number. */
export const unbroken = (text: string) => text.replace(/(?<=\d)-(?=\d)/g, '-\u2060');

/** Only to be shown: in an Arabic text the parts of a telephone number would change places. */
export const withWholeNumbers = (text: string) =>
  text.replace(/\d+(?:-\d+)+/g, number => `\u2066${unbroken(number)}\u2069`);
