import { westernDigits } from '../../src/shared/western-digits.ts';

/** Letters that change at a word's end, or signs written in either way, each before what it counts as. */
const SAME = new Map(
  ['ךכ', 'םמ', 'ןנ', 'ףפ', 'ץצ', '־-', '–-', '—-', '٫.', '/.', 'ٱا', 'ىي', 'ةه'].map(
    ([letter = '', same = '']) => [letter, same],
  ),
);
/** Else it would count as one number. */
const DATE = /(?<!\d)(\d\d?)-(\d\d?)-(\d{4})(?!\d)/g;
const HAS_SAME = new RegExp(`[${[...SAME.keys()].join('')}]`, 'g');

/** Arabic writes "the" as the beginning of a word, and people look for both with and without it. */
const ARTICLE = /^ال(?=\p{L}{3})/u;

/** As telephones show it, however it was divided where it was written. */
const LONG_NUMBER = /^\+?\d{7,}$/;
const BETWEEN_DIGITS = /(?<=\d)[ .()-]+(?=\d)/g;

/** Whoever sees so many places looks for more words. */
const MOST_FOUND = 20;

/** As texts are compared: without case, and without the marks that people leave out, in numbers too. */
export function plain(text: string): string {
  return westernDigits(text)
    .normalize('NFKD')
    .replace(/[\p{M}\p{Cf}ـ"'״׳“”‘’]/gu, '')
    .replace(HAS_SAME, letter => SAME.get(letter) ?? letter)
    .replace(/(?<=\d)\s*[x×*]\s*(?=\d)/gi, '×')
    .replace(DATE, '$1.$2.$3')
    .replace(/(?<=\d)[,٬-](?=\d)/g, '')
    .toLowerCase();
}

/** Whether a text has all the words, in any order and also as parts of longer ones. */
export function finds(words: string): (text: string) => boolean {
  const rank = ranked(words);
  return text => rank(text) !== null;
}

interface Best<Item> {
  readonly found: readonly Item[];
  /** Others have the words too. */
  readonly more: boolean;
}

/** What has all the words, the best first: in front, whole, as beginnings of longer ones, or within them. */
export function bestOf<Item extends { readonly text: string }>(
  words: string,
  all: Iterable<Item>,
  most = MOST_FOUND,
): Best<Item> {
  const rank = ranked(words);
  const ranks: Item[][] = [[], [], [], [], []];
  for (const item of all) {
    const same = ranks[rank(item.text) ?? -1];
    // One more than is shown, to know of it.
    if (same && same.length <= most) same.push(item);
  }
  const found = ranks.flat();
  return { found: found.slice(0, most), more: found.length > most };
}

/** Lower is better; null: the text lacks a word. */
function ranked(words: string): (text: string) => number | null {
  const wanted = plain(words)
    .split(/\s+/)
    .filter(word => word !== '');
  const isIn = wanted.map(within);
  const beginning = wanted.map(word => word.replace(ARTICLE, '')).join(' ');
  const parts = beginning.match(/[\p{L}\p{N}]+/gu) ?? [];
  const ways = [String.raw`(?![\p{L}\p{N}])`, ''].map(end =>
    parts.map(word => new RegExp(String.raw`(?<![\p{L}\p{N}])(?:ال)?${word}${end}`, 'u')),
  );
  return text => {
    const found = plain(text);
    if (wanted.length === 0 || !isIn.every(is => is(found))) return null;
    const way = ways.findIndex(each => each.every(word => word.test(found)));
    if (way < 0) return 4;
    return (found.replace(ARTICLE, '').startsWith(beginning) ? 0 : 2) + way;
  };
}

/** Without its article, the end of another word would pass for it; other short words stand there too. */
function within(word: string): (text: string) => boolean {
  if (LONG_NUMBER.test(word)) return text => text.replace(BETWEEN_DIGITS, '').includes(word);
  const [, bare] = /^ال(\p{L}{3,})$/u.exec(word) ?? [];
  if (bare === undefined) return text => text.includes(word);
  const joined = new RegExp(String.raw`(?<!\p{L})[اوفبلك]{0,3}${bare}`, 'u');
  return text => joined.test(text);
}
