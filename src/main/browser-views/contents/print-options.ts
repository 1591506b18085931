/*
 * Turns the loose options of a print or PDF request into the typed ones that the platform takes.
 * Both exported functions build a fresh object, so unknown fields never pass through. Optional
 * values that fail their check are left out rather than refused, and spreading false or null adds
 * no key.
 */
import type { PaperSize, PdfOptions, PrintOptions } from '../../../platform/pages.ts';
import { type Fields, isFiniteNumber, isRecord, oneOf } from '../../../shared/strict-read.ts';

const PDF_PAGE_SIZES = [
  ...['A0', 'A1', 'A2', 'A3', 'A4', 'A5', 'A6'],
  ...['Legal', 'Letter', 'Tabloid', 'Ledger'],
];
const isPageSizeName = oneOf(PDF_PAGE_SIZES);
const MOST_INCHES = 200;

/** What a page may say of the way in which a view is printed; anything else is left out. */
export function sanitizePrintOptions(options: Fields): PrintOptions {
  const { silent, color, scaleFactor } = options;
  // The s flag lets the dot match line breaks too, so only the length after trimming counts, from
  // 1 to 256.
  const printer = trimmed(options.deviceName, /^.{1,256}$/s);
  return {
    ...shared(options),
    silent: silent === true,
    ...(printer !== null && { printer }),
    ...(typeof color === 'boolean' && { colour: color }),
    ...(isFiniteNumber(scaleFactor) && { scale: clampScale(scaleFactor) }),
  };
}

export function sanitizePdfOptions(options: Fields): PdfOptions {
  const { preferCSSPageSize, scale } = options;
  const size = pageSize(options.pageSize);
  const ranges = trimmed(options.pageRanges, /^[\d,\-\s]{0,100}$/);
  return {
    ...shared(options),
    ownSize: preferCSSPageSize === true,
    ...(isFiniteNumber(scale) && { scale: clampScale(scale) }),
    ...(size !== null && { size }),
    ...(ranges !== null && { ranges }),
  };
}

/**
 * Backgrounds are printed when the option is missing, but null or 0 turns them off. Landscape
 * needs exactly true.
 */
function shared({ printBackground = true, landscape }: Fields) {
  return { backgrounds: Boolean(printBackground), landscape: landscape === true };
}

function pageSize(value: unknown): PaperSize | null {
  if (isPageSizeName(value)) return value;
  if (!isRecord(value)) return null;
  const { width, height } = value;
  // Both sides must fit: 8.5 by 11 passes, while 0 by 11 or 201 by 11 gives null and the size is
  // left out.
  return isInches(width) && isInches(height) ? { width, height } : null;
}

function isInches(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0 && value <= MOST_INCHES;
}

function trimmed(value: unknown, pattern: RegExp): string | null {
  const text = typeof value === 'string' ? value.trim() : null;
  return text !== null && pattern.test(text) ? text : null;
}

/**
 * Keeps the scale between 0.1 and 2: 5 becomes 2, and 0 becomes 0.1.
 */
function clampScale(factor: number): number {
  return Math.min(2, Math.max(0.1, factor));
}
