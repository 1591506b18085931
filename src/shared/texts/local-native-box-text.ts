const DIRECTION_MARKS = /[\u200F\u202B\u202C\u2066\u2069]/g;

/** Makes the operating system's own message boxes read Hebrew and Arabic from the right. */
export function nativeBoxText(text: string, language: string): string {
  if (language !== 'he' && language !== 'ar') return text;
  return text
    .replace(DIRECTION_MARKS, '')
    .split('\n')
    .map(line => (line === '' ? '' : `\u200F\u202B${line}\u202C`))
    .join('\n');
}
