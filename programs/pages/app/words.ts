import {
  dayAndHour,
  isInterfaceLanguage,
  numberLocale,
} from '../../../src/shared/interface-language.ts';
import { recordOf } from '../../../src/shared/record-of.ts';
import { PAGE_TEXTS, type PageText } from '../../../src/shared/texts/page-texts.ts';
import { LANGUAGE_DIRECTION } from '../../../src/shared/texts/shell-language.ts';
import { fill, isolated, type Values } from '../../../src/shared/texts/text-record.ts';
import { nameInText } from './files/name-parts.ts';

const { lang } = document.documentElement;
export const language = isInterfaceLanguage(lang) ? lang : 'en';
export const texts = recordOf(
  Object.keys(PAGE_TEXTS) as PageText[],
  name => PAGE_TEXTS[name][language],
);

export function filled(text: string, values: Values): string {
  return fill(text, isolated(values));
}

const MOST_NAMED = 4;
const ROW_BEGINS = LANGUAGE_DIRECTION[language] === 'rtl' ? '\u200f' : '\u200e';

/** Each keeps its own direction, and the row that of the page. */
function namesInRow(names: readonly string[]): string {
  return `${ROW_BEGINS}${names.map(nameInText).join(language === 'ar' ? '، ' : ', ')}`;
}

/** A last one stands there too: "and 1 more" is said in other words than "and 5 more". */
export const shownOf = (count: number, most: number) => (count === most + 1 ? count : most);

/** Of many the first few say enough. */
export function someNames(names: readonly string[]): string {
  const named = shownOf(names.length, MOST_NAMED);
  const row = namesInRow(names.slice(0, named));
  const count = names.length - named;
  return count > 0 ? filled(texts.andOthers, { names: row, count }) : row;
}

const UNITS = ['byte', 'kilobyte', 'megabyte', 'gigabyte'] as const;

export function size(bytes: number): string {
  const power = Math.min(UNITS.length - 1, Math.floor(Math.log10(Math.max(bytes, 1)) / 3));
  const format = new Intl.NumberFormat(numberLocale(language), {
    style: 'unit',
    unit: UNITS[power] ?? 'byte',
    // The short form of this unit alone knows no plural.
    unitDisplay: power === 0 ? 'long' : 'short',
    maximumFractionDigits: power > 1 ? 1 : 0,
  });
  return format.format(bytes / 1000 ** power);
}

/** Of what comes, as far as its whole size is known. */
export function received(done: number, total: number): string {
  if (total === 0) return size(done);
  return filled(texts.receivedOf, { done: size(done), total: size(total) });
}

const TIMES = [
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
] as const;

/** About so long: nobody counts the seconds of an hour. */
export function duration(seconds: number): string {
  const [unit, length] = TIMES.find(([, length]) => seconds >= length * 1.5) ?? TIMES[2];
  const format = { style: 'unit', unit, unitDisplay: 'long', maximumFractionDigits: 0 } as const;
  return (seconds / length).toLocaleString(numberLocale(language), format);
}

export function share(part: number): string {
  return part.toLocaleString(numberLocale(language), { style: 'percent' });
}

export const moment = (instant: number | string): string => dayAndHour(instant, language);

export function hour(time: number): string {
  return new Date(time).toLocaleTimeString(numberLocale(language), { timeStyle: 'short' });
}

/** The same in every language, and fit for the name of a file. */
export function momentInName(time: number): string {
  return new Date(time).toLocaleString('sv').slice(0, -3).replace(':', '.');
}
