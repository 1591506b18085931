import { withoutDirectionMarks } from '../../../../src/shared/direction-marks.ts';
import { linesSide } from '../typing/lines-side.ts';

const RIGHT_TO_LEFT = String.raw`\p{Script=Hebrew}\p{Script=Arabic}`;
const WORD = String.raw`(?:(?![${RIGHT_TO_LEFT}])[\p{L}\d]|\([^()${RIGHT_TO_LEFT}]*\))`;
const FROM_LEFT = new RegExp(String.raw`(${WORD}(?:[^\p{L}\d()]*${WORD})*)`, 'gu');

interface NameParts {
  readonly direction: 'ltr' | 'rtl';
  /** Every second one is read from the left in any case. */
  readonly parts: readonly string[];
}

/** In a name of Hebrew letters a date, a time and an ending would each change places with the next. */
export function namePartsOf(given: string): NameParts {
  const name = withoutDirectionMarks(given);
  return {
    direction: linesSide(name) === 'right' ? 'rtl' : 'ltr',
    parts: name.split(FROM_LEFT),
  };
}

const BEGIN = { ltr: '\u2066', rtl: '\u2067' } as const;
const END = '\u2069';

/** For a text in which nothing but letters can stand. */
export function nameInText(name: string): string {
  const { direction, parts } = namePartsOf(name);
  const each = parts.map((part, at) => (at % 2 === 0 ? part : `${BEGIN.ltr}${part}${END}`));
  return `${BEGIN[direction]}${each.join('')}${END}`;
}
