import { safely } from '../../../../src/shared/guarded.ts';
import type { InterfaceLanguage } from '../../../../src/shared/interface-language.ts';

/** What old programs wrote where a letter was one byte. */
const OLD_LETTERS: Readonly<Record<InterfaceLanguage, string>> = {
  he: 'windows-1255',
  ar: 'windows-1256',
  en: 'windows-1252',
};

/** The engine would lay out one of a million letters, as in many files of data, for a minute. */
const LONG_LINE = /.{5000}(?=.)/gu;

/** What a person can read of the beginning of a file; null: it is no text. */
export function shownText(beginning: Uint8Array, language: InterfaceLanguage): string | null {
  return textOf(beginning, language)?.replace(LONG_LINE, '$&\n') ?? null;
}

function textOf(beginning: Uint8Array, language: InterfaceLanguage): string | null {
  const [first, second] = beginning;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(beginning);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(beginning);
  const text = utf8(beginning) ?? oldText(beginning, language);
  // The letters of an old word processor are text too, though nobody can read it.
  return text.includes('\0') || text.startsWith('{\\rtf') ? null : text;
}

/** Whatever language the person reads the workspace in, their papers may be in another. */
function oldText(bytes: Uint8Array, language: InterfaceLanguage): string {
  const readAs = (letters: InterfaceLanguage) =>
    new TextDecoder(OLD_LETTERS[letters]).decode(bytes);
  const [hebrew, arabic] = [readAs('he'), readAs('ar')];
  // Hebrew has none where Arabic has many of its letters.
  if (/[א-ת]{3}/.test(hebrew) && !hebrew.includes('\ufffd')) return hebrew;
  return /[\u0621-\u064a]{3}/.test(arabic) ? arabic : readAs(language);
}

/** The last letter may be cut off. */
function utf8(bytes: Uint8Array): string | null {
  const letters = new TextDecoder('utf-8', { fatal: true });
  return safely(() => letters.decode(bytes, { stream: true }), null);
}
