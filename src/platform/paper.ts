/*
 * Holds the usual settings for PDFs and printing, and the error for a print that did not succeed.
 * A page spreads the caller's partial options over these settings, so a field left out keeps its
 * usual value.
 */
import { codedError } from '../shared/coded-error.ts';
import type { Arguments } from './host.ts';
import type { Margins } from './protocol/records.ts';

type PdfOrder = Omit<Arguments<'page.pdf'>, 'page'>;
type PrintOrder = Omit<Arguments<'page.print'>, 'page'>;
export type PdfOptions = Readonly<Partial<PdfOrder>>;
export type PrintOptions = Readonly<Partial<PrintOrder>>;

/**
 * In inches, 2.54 centimetres to one: about 0.394.
 */
const CENTIMETRE = 1 / 2.54;
const CENTIMETRES: Margins = Object.freeze({
  top: CENTIMETRE,
  right: CENTIMETRE,
  bottom: CENTIMETRE,
  left: CENTIMETRE,
});

/**
 * The keys are the outcomes of `page.print` other than `printed`; `print` passes them on as they
 * come.
 */
export class PrintError extends codedError('PrintError', {
  cancelled: 'The printing was cancelled.',
  'no-printer': 'There is no such printer.',
  failed: 'The page could not be printed.',
}) {}

/** How a PDF is made where nothing else is asked for. */
export const USUAL_PDF: PdfOrder = Object.freeze({
  landscape: false,
  backgrounds: false,
  scale: 1,
  size: 'A4',
  ranges: '',
  ownSize: false,
  margins: CENTIMETRES,
});

export const USUAL_PRINT: PrintOrder = Object.freeze({
  silent: false,
  backgrounds: false,
  landscape: false,
  printer: null,
  colour: null,
  scale: 1,
});
