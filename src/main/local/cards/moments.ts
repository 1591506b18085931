/*
 * Turns stored instants into dates and times in the interface language. Input that cannot be read
 * gives null or an empty text, and where formatting fails, a piece of the original string is used.
 */
import type { Moment } from '../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../shared/guarded.ts';
import { type InterfaceLanguage, numberLocale } from '../../../shared/interface-language.ts';

/** An instant as a person says it: "today" or "yesterday" by this computer's calendar. */
export function momentOf(iso: unknown, nowMs: number, language: InterfaceLanguage): Moment | null {
  const time = timeOf(iso);
  if (time === null) return null;
  const today = new Date(nowMs);
  // Counting calendar days, not 24 hours, holds when clocks change; day 0 becomes the last day of
  // the month before.
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1);
  const day = sameDay(time, today) ? 'today' : sameDay(time, yesterday) ? 'yesterday' : null;
  // The fallback takes hours and minutes as written in the string, without a shift to local time.
  const hour = formatted(time, language, { timeStyle: 'short' }) ?? String(iso).slice(11, 16);
  return Object.freeze({
    day,
    date: dayText(iso, language),
    // In Arabic a line may end before the half of the day.
    time: hour.replace(' ', '\u00a0'),
  });
}

export function dayText(iso: unknown, language: InterfaceLanguage): string {
  const time = timeOf(iso);
  if (time === null) return '';
  return formatted(time, language, { dateStyle: 'long' }) ?? String(iso).slice(0, 10);
}

function timeOf(iso: unknown): Date | null {
  // Only strings are parsed, because new Date(null) would be a valid instant in 1970.
  const time = new Date(typeof iso === 'string' ? iso : Number.NaN);
  return Number.isNaN(time.getTime()) ? null : time;
}

function sameDay(a: Date, b: Date): boolean {
  return a.toDateString() === b.toDateString();
}

function formatted(time: Date, language: string, style: Intl.DateTimeFormatOptions): string | null {
  return safely(() => new Intl.DateTimeFormat(numberLocale(language), style).format(time), null);
}
