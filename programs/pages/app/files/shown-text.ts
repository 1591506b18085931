import { safely } from '../../../../src/shared/guarded.ts';
import type { InterfaceLanguage } from '../../../../src/shared/interface-language.ts';

/**
 * The characters with the codes 128 to 255 in old Hebrew and Arabic text files, in which each
 * character is one byte. They aren't decoded by `TextDecoder`, because that crashes the page in the
 * newest version of Qt WebEngine.
 */
const OLD_LETTERS: Readonly<Record<'he' | 'ar', string>> = {
  he:
    '€\u0081‚ƒ„…†‡ˆ‰\u008a‹\u008c\u008d\u008e\u008f\u0090‘’“”•–—˜™\u009a›\u009c\u009d\u009e\u009f' +
    '\u00a0¡¢£₪¥¦§¨©×«¬\u00ad®¯°±²³´µ¶·¸¹÷»¼½¾¿' +
    '\u05b0\u05b1\u05b2\u05b3\u05b4\u05b5\u05b6\u05b7\u05b8\u05b9\ufffd\u05bb\u05bc\u05bd\u05be\u05bf' +
    '\u05c0\u05c1\u05c2\u05c3װױײ׳״\ufffd\ufffd\ufffd\ufffd\ufffd\ufffd\ufffd' +
    'אבגדהוזחטיךכלםמןנסעףפץצקרשת\ufffd\ufffd\u200e\u200f\ufffd',
  ar:
    '€پ‚ƒ„…†‡ˆ‰ٹ‹Œچژڈگ‘’“”•–—ک™ڑ›œ\u200c\u200dں\u00a0،¢£¤¥¦§¨©ھ«¬\u00ad®¯°±²³´µ¶·¸¹؛»¼½¾؟' +
    'ہءآأؤإئابةتثجحخدذرزسشصض×طظعغـفقكàلâمنهوçèéêëىيîï' +
    '\u064b\u064c\u064d\u064eô\u064f\u0650÷\u0651ù\u0652ûü\u200e\u200fے',
};

/**
 * Matches each line in pieces of at most 5,000 characters, and the character after a piece if the
 * line continues there. Chromium would need a minute to lay out a line of a million characters.
 */
const LINE_PIECES = /.{1,5000}(?=(.?))/gu;
/** All other characters that end a line. Chromium shows most of them as a space. */
const OTHER_LINE_ENDS = /\r\n?|[\u2028\u2029]/g;

/**
 * Returns the text that a file begins with, with its long lines divided. Returns null if it is no
 * text.
 */
export function shownText(beginning: Uint8Array, language: InterfaceLanguage): string | null {
  const text = textOf(beginning, language)?.replace(OTHER_LINE_ENDS, '\n');
  return (
    text?.replace(LINE_PIECES, (piece, next: string) => (next === '' ? piece : `${piece}\n`)) ??
    null
  );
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
  const readAs = (letters: InterfaceLanguage) => {
    if (letters === 'en') return new TextDecoder('windows-1252').decode(bytes);
    const old = OLD_LETTERS[letters];
    return Array.from(bytes, byte => old[byte - 128] ?? String.fromCharCode(byte)).join('');
  };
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
