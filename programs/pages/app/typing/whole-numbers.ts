/** Only to be shown: else a line could end within a date or a telephone number. */
export const withWholeNumbers = (text: string) => text.replace(/(?<=\d)-(?=\d)/g, '-\u2060');
