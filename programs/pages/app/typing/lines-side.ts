/**
 * Finds the first letter of each line. A line also ends at `\r`, U+2028 and U+2029, because `^`
 * matches after them too. If the search went on past them, its time would grow with the square of
 * the length.
 */
const FIRST_LETTERS = /^[^\p{L}\n\r\u2028\u2029]*(\p{L})/gmu;
export const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u;

/**
 * Returns the side on which all lines of a text begin, or undefined if the lines differ or the text
 * has no letter yet. Browsers find the side of each line themselves, but put a line without
 * letters, such as a new one, on the left.
 */
export function linesSide(text: string): 'left' | 'right' | undefined {
  let common: 'left' | 'right' | undefined;
  for (const [, letter = ''] of text.matchAll(FIRST_LETTERS)) {
    const side = RIGHT_TO_LEFT.test(letter) ? 'right' : 'left';
    if (common !== undefined && side !== common) return undefined;
    common = side;
  }
  return common;
}

/** Read the same from either side: one number, or words with no sign before or behind them. */
const ALIKE = /^(?:\p{L}(?:.*[\p{L}\d])?|\d+(?:[-.,:/]\d+)*)?$/u;
/** A paragraph, or a line that is set in, as code is: from the right nobody reads it with ease. */
const PASSAGE = /^(?=\t| {2}|(?:\S+ ){12}).*\p{L}/u;

/** By its first letter. */
export const beginsFromRight = (text: string) => RIGHT_TO_LEFT.test(/\p{L}/u.exec(text)?.[0] ?? '');

/**
 * Returns the direction and alignment for a text in any language. A text that begins in Hebrew or
 * Arabic is aligned to the right as a whole, even if one of its lines is an address or begins with
 * a Latin word, such as the name of a medicine. Browsers would choose a side for each line, and
 * would mirror the brackets in a line after an empty one.
 */
export function ownDirection(text: string) {
  if (text === '') return {};
  const others = text.split('\n').filter(line => !RIGHT_TO_LEFT.test(line));
  const isFromRight = beginsFromRight(text) && !others.some(line => PASSAGE.test(line));
  const isAlike = others.every(line => ALIKE.test(line.trim()));
  return {
    dir: isFromRight && isAlike ? ('rtl' as const) : ('auto' as const),
    style: { textAlign: isFromRight ? ('right' as const) : linesSide(text) },
  };
}
