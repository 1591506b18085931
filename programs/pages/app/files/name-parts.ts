import { withoutDirectionMarks } from '../../../../src/shared/direction-marks.ts';
import { inParts } from '../../../../src/shared/file-name-room.ts';
import { linesSide } from '../typing/lines-side.ts';
import { withWholeNumbers } from '../typing/whole-numbers.ts';

const RIGHT_TO_LEFT = String.raw`\p{Script=Hebrew}\p{Script=Arabic}`;
const LETTER = String.raw`(?![${RIGHT_TO_LEFT}])[\p{L}\d]`;
/** Two numbers with a blank between them are two words, but for a day and its hour. */
const APART = String.raw`(?<=\d)(?<!-\d\d(?= \d\d\.\d\d))[^\p{L}\d()]*\s[^\p{L}\d()]*\d`;
const BETWEEN = String.raw`(?!${APART})[^\p{L}\d()]*`;
/** Behind a word it stands between that and the number. */
const BEFORE_NUMBER = String.raw`(?<![\p{L}\d])[#+\p{Sc}](?=\d)`;
/** As in "Q3 (2)". Behind a Hebrew or Arabic word, or a date, they stand by themselves. */
const BRACKETS = String.raw`(?:(?<=(?![${RIGHT_TO_LEFT}])\p{L}\d*)\s?\([^()${RIGHT_TO_LEFT}]*\))?`;
const FROM_LEFT = new RegExp(
  String.raw`((?:${BEFORE_NUMBER})?${LETTER}(?:${BRACKETS}${BETWEEN}${LETTER})*${BRACKETS}[%\p{Sc}]?)`,
  'gu',
);

interface NameParts {
  readonly direction: 'ltr' | 'rtl';
  /** Every second one is read from the left in any case. */
  readonly parts: readonly string[];
}

/** In a name of Hebrew letters a date, a time and an ending would each change places with the next. */
export function namePartsOf(given: string): NameParts {
  const name = withoutDirectionMarks(given);
  if (linesSide(name) !== 'right') return { direction: 'ltr', parts: name.split(FROM_LEFT) };
  const { stem, extension } = inParts(name);
  const parts = stem.split(FROM_LEFT);
  // A word that is read from the left goes on into the ending.
  const [word = '', behind] = parts.slice(-2);
  if (behind === '' && /\p{L}/u.test(word))
    return { direction: 'rtl', parts: name.split(FROM_LEFT) };
  // The ending comes last: read as one with a number before it, it would stand between that and its word.
  const [last = '', ...ending] = extension.split(FROM_LEFT);
  return { direction: 'rtl', parts: [...parts.slice(0, -1), `${parts.at(-1)}${last}`, ...ending] };
}

const BEGIN = { ltr: '\u2066', rtl: '\u2067' } as const;
const END = '\u2069';

/** For a text in which nothing but letters can stand. */
export function nameInText(name: string): string {
  const { direction, parts } = namePartsOf(name);
  const each = parts.map((part, at) => (at % 2 === 0 ? part : `${BEGIN.ltr}${part}${END}`));
  return withWholeNumbers(`${BEGIN[direction]}${each.join('')}${END}`);
}
