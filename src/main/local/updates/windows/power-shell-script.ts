import { LocalUpdateError } from '../update-error.ts';

/** Answers what the script wrote; fails where it didn't come to a good end in time. */
export type RunScript = (
  args: readonly string[],
  options: { readonly timeoutMs: number },
) => Promise<string>;

/** The whole script travels as one argument without a character that a command line could read. */
export function powershellArguments(script: string): readonly string[] {
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  return Object.freeze([...BEFORE_ENCODED_SCRIPT, encoded]);
}

export const BEFORE_ENCODED_SCRIPT: readonly string[] = Object.freeze([
  '-NoLogo',
  '-NoProfile',
  '-NonInteractive',
  '-InputFormat',
  'None',
  '-EncodedCommand',
]);

/** A text as it stands in a script, where it can be nothing but this text. */
export function powershellSingleQuoted(text: string): string {
  if (/[\0\r\n]/.test(text))
    throw new LocalUpdateError('LOCAL_UPDATE_SIGNATURE_UNCHECKABLE', 'path');
  return `'${text.replace(CLOSING_QUOTES, '$&$&')}'`;
}

/** PowerShell takes each of them for the end of a text. */
const CLOSING_QUOTES = /['\u2018\u2019\u201a\u201b]/g;
