const FIRST_LETTERS = /^[^\p{L}\n]*(\p{L})/gmu;
const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u;

/**
 * The side from which all lines of a text begin; undefined: they differ, or it has no letter yet. The
 * browser finds it for each line by itself, but has the left for one without letters, as a new one is.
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

const WITHOUT_LETTER = /^[^\p{L}\n]+$/mu;

/** For a field in which the person writes in any language. An empty one begins as its page does. */
export function ownDirection(text: string) {
  if (text === '') return {};
  const side = linesSide(text);
  // By itself the browser turns the brackets around in the line after an empty one.
  const isAlike = side === 'right' && !WITHOUT_LETTER.test(text);
  return { dir: isAlike ? ('rtl' as const) : ('auto' as const), style: { textAlign: side } };
}
