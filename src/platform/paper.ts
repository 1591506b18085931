import { codedError } from '../shared/coded-error.ts';
import type { Arguments } from './host.ts';
import type { Margins, PaperSize } from './protocol/records.ts';

export interface PdfOptions {
  readonly landscape?: boolean;
  readonly backgrounds?: boolean;
  readonly scale?: number;
  /** A4 when absent. */
  readonly size?: PaperSize;
  /** Such as `1-3,5`; all when absent. */
  readonly ranges?: string;
  /** The size that the page itself asks for goes first. */
  readonly ownSize?: boolean;
  /** In inches; a centimetre on every side when absent. */
  readonly margins?: Margins;
}

export interface PrintOptions {
  /** No dialog. */
  readonly silent?: boolean;
  readonly backgrounds?: boolean;
  readonly landscape?: boolean;
  readonly printer?: string;
  readonly colour?: boolean;
  readonly scale?: number;
}

const CENTIMETRE = 1 / 2.54;
const CENTIMETRES: Margins = Object.freeze({
  top: CENTIMETRE,
  right: CENTIMETRE,
  bottom: CENTIMETRE,
  left: CENTIMETRE,
});

export class PrintError extends codedError('PrintError', {
  cancelled: 'The printing was cancelled.',
  'no-printer': 'There is no such printer.',
  failed: 'The page could not be printed.',
}) {}

export function pdfOrder({
  landscape = false,
  backgrounds = false,
  scale = 1,
  size = 'A4',
  ranges = '',
  ownSize = false,
  margins = CENTIMETRES,
}: PdfOptions): Omit<Arguments<'page.pdf'>, 'page'> {
  return { landscape, backgrounds, scale, size, ranges, ownSize, margins };
}

export function printOrder({
  silent = false,
  backgrounds = false,
  landscape = false,
  printer,
  colour,
  scale = 1,
}: PrintOptions): Omit<Arguments<'page.print'>, 'page'> {
  const set = { printer: printer ?? null, colour: colour ?? null };
  return { silent, backgrounds, landscape, scale, ...set };
}
