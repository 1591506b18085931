import { withoutDirectionMarks } from '../../../src/shared/direction-marks.ts';
import { isInterfaceLanguage, numberLocale } from '../../../src/shared/interface-language.ts';
import { recordOf } from '../../../src/shared/record-of.ts';
import { PAGE_TEXTS, type PageText } from '../../../src/shared/texts/page-texts.ts';
import { fill, isolated, type Values } from '../../../src/shared/texts/text-record.ts';

const { lang } = document.documentElement;
export const language = isInterfaceLanguage(lang) ? lang : 'en';
export const texts = recordOf(
  Object.keys(PAGE_TEXTS) as PageText[],
  name => PAGE_TEXTS[name][language],
);

export function filled(text: string, values: Values): string {
  return fill(text, isolated(values));
}

/** Each keeps its own direction. */
export function namesInRow(names: readonly string[]): string {
  return names.map(name => `\u2068${withoutDirectionMarks(name)}\u2069`).join(', ');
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

export function share(part: number): string {
  return part.toLocaleString(numberLocale(language), { style: 'percent' });
}

export function moment(instant: string): string {
  const format = { dateStyle: 'medium', timeStyle: 'short' } as const;
  return new Date(instant).toLocaleString(numberLocale(language), format);
}

/** The same in every language, and fit for the name of a file. */
export function momentInName(time: number): string {
  return new Date(time).toLocaleString('sv').slice(0, -3).replace(':', '.');
}
