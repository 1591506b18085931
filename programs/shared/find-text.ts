/** Letters that change at a word's end, or are written in either way, each before what it counts as. */
const SAME = new Map(
  ['ךכ', 'םמ', 'ןנ', 'ףפ', 'ץצ', "׳'", '״"', '־-', 'ٱا', 'ىي', 'ةه'].map(
    ([letter = '', same = '']) => [letter, same],
  ),
);
const HAS_SAME = new RegExp(`[${[...SAME.keys()].join('')}]`, 'g');

/** Whoever sees so many places looks for more words. */
export const MOST_FOUND = 20;

/** As texts are compared: without case, and without the marks that people leave out. */
export function plain(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/[\p{M}\p{Cf}ـ]/gu, '')
    .replace(HAS_SAME, letter => SAME.get(letter) ?? letter)
    .toLowerCase();
}

/** Whether a text has all the words, in any order and also as parts of longer ones. */
export function finds(words: string): (text: string) => boolean {
  const wanted = plain(words)
    .split(/\s+/)
    .filter(word => word !== '');
  return text => {
    const found = plain(text);
    return wanted.length > 0 && wanted.every(word => found.includes(word));
  };
}
