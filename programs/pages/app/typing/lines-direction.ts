const FIRST_LETTERS = /^[^\p{L}\n]*(\p{L})/gmu;
const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u;

/**
 * The way in which all lines of a text run; undefined: it has no letter yet. Only where they differ the
 * browser looks at each by itself, and begins one without letters, as every new one, from the left.
 */
export function linesDirection(text: string): 'rtl' | 'ltr' | 'auto' | undefined {
  let common: 'rtl' | 'ltr' | undefined;
  for (const [, letter = ''] of text.matchAll(FIRST_LETTERS)) {
    const direction = RIGHT_TO_LEFT.test(letter) ? 'rtl' : 'ltr';
    if (common !== undefined && direction !== common) return 'auto';
    common = direction;
  }
  return common;
}
