/*
 * Checks what a page sends along when it wants a PDF, and turns it into options that the rendering
 * code can rely on. The guards are built once, as the module loads; parseHtmlToPdfOptions runs
 * them in turn and stops at the first that fails, and parseHtmlToPdfRequest puts the checks on the
 * text of a whole document around it. A failure comes back as a refusal with a code and a reason,
 * not as an exception. Documents that come in slices use the option check and the tag search
 * directly, since their text is not held as one string.
 */
import { type ReasonedRefusal, refusedBecause } from '../../../shared/coded-error.ts';
import {
  HTML_TO_PDF_MAX_DOCUMENT_BYTES,
  type HtmlToPdfFailure,
} from '../../../shared/contracts/html-to-pdf.ts';
import {
  between,
  type Guard,
  type Guarded,
  hasExactly,
  isPlainRecord,
  oneOf,
  record,
  text,
} from '../../../shared/strict-read.ts';

export type PdfRefusal = ReasonedRefusal<HtmlToPdfFailure>;
type Read<Members extends object> = Readonly<{ ok: true } & Members> | PdfRefusal;

const isMargin = between(0, 384);
const areMargins = record({
  top: isMargin,
  right: isMargin,
  bottom: isMargin,
  left: isMargin,
});
const isDirection = oneOf(['rtl', 'ltr']);
/**
 * Two or three letters, then at most six parts of one to eight letters or digits: "en" and
 * "zh-Hant-TW" pass, "en_US" does not.
 */
const isLanguageTag = text(60, { pattern: /^[a-z]{2,3}(?:-[a-z\d]{1,8}){0,6}$/i });
const isHeaderOrFooter = text(1000, { least: 0 });

const RGB = / *\d{1,3} *, *\d{1,3} *, *\d{1,3} */;
const OPACITY = /, *(?:0|1|0?\.\d{1,4}|1\.0{1,4}) */;
/**
 * Anchored at both ends because the value goes into a style declaration as it stands: no semicolon
 * gets through that would begin another one.
 */
const COLOUR = new RegExp(
  `^(?:#(?:[\\da-f]{3,4}|[\\da-f]{6}|[\\da-f]{8})|rgba?\\(${RGB.source}(?:${OPACITY.source})?\\))$`,
  'i',
);
/**
 * The hyphen is escaped because FAMILY puts a space after it inside a class; bare, it would ask
 * for a range from "." to " ", which is no valid pattern.
 */
const LETTERS = String.raw`\p{L}\p{M}\d_.\-`;
const FAMILY = `(?:'[${LETTERS} ]+'|"[${LETTERS} ]+"|[${LETTERS}]+(?: [${LETTERS}]+)*)`;
const FAMILIES = new RegExp(`^${FAMILY}(?: *, *${FAMILY})*$`, 'u');

const isStyle = record(
  {
    fontSizePx: between(4, 72),
    lineHeight: between(0.5, 4),
    edgeOffsetPx: isMargin,
    minHeightPx: isMargin,
    color: text(100, { pattern: COLOUR }),
    fontFamily: text(200, { pattern: FAMILIES }),
  },
  { insetInlinePx: isMargin },
);
type HeaderFooterStyle = Guarded<typeof isStyle>;

export interface PdfDocumentOptions {
  readonly marginsPx: Guarded<typeof areMargins>;
  readonly direction: 'rtl' | 'ltr';
  readonly lang: string | null;
  readonly header: string;
  readonly footer: string;
  readonly headerFooterStyle: HeaderFooterStyle | null;
}

const OPTIONS = ['marginsPx', 'direction', 'lang', 'header', 'footer', 'headerFooterStyle'];

export function parseHtmlToPdfOptions(value: unknown): Read<{ options: PdfDocumentOptions }> {
  if (!isPlainRecord(value) || !hasExactly(value, [], OPTIONS)) {
    return refuse('the options are not a known plain object');
  }
  // The defaults replace undefined only; a null header goes on to its guard as null.
  const { marginsPx, direction, lang, header = '', footer = '', headerFooterStyle } = value;
  if (!areMargins(marginsPx)) return refuse('the margins are invalid');
  if (!isDirection(direction)) return refuse('the direction is invalid');
  if (!isAbsentOr(isLanguageTag)(lang)) return refuse('the language tag is invalid');
  if (!isHeaderOrFooter(header) || !isHeaderOrFooter(footer)) {
    return refuse('the header or footer is invalid');
  }
  if (!isAbsentOr(isStyle)(headerFooterStyle)) return refuse('the header/footer style is invalid');
  // Blank text counts as nothing to show, so a header of " " needs no style.
  if ((isSeen(header) || isSeen(footer)) && !headerFooterStyle) {
    return refuse('a header or footer needs its style');
  }
  const options = {
    ...{ marginsPx, direction, header, footer },
    lang: lang ?? null,
    headerFooterStyle: headerFooterStyle ?? null,
  };
  return { ok: true, options };
}

/** A whole document with its options. */
export function parseHtmlToPdfRequest(
  document: unknown,
  options: unknown,
  mostBytes = HTML_TO_PDF_MAX_DOCUMENT_BYTES,
): Read<{ html: string; options: PdfDocumentOptions }> {
  if (typeof document !== 'string' || document === '') return refuse(NO_DOCUMENT);
  // UTF-8 never takes fewer bytes than a string has code units, so the length alone settles the
  // longest texts; the bytes still have to be counted, as "é" has length 1 but takes 2.
  if (document.length > mostBytes || Buffer.byteLength(document) > mostBytes) {
    return refuse(TOO_LARGE, 'too_large');
  }
  const read = parseHtmlToPdfOptions(options);
  if (!read.ok) return read;
  if (loadsFromElsewhere(document)) return refuse(NOT_SELF_CONTAINED);
  return { ok: true, html: document, options: read.options };
}

export const NO_DOCUMENT = 'the document is not a non-empty string';
export const TOO_LARGE = 'the document is over the size cap';
export const NOT_SELF_CONTAINED = 'the document is not self-contained (link/iframe)';

export function refuse(reason: string, code: HtmlToPdfFailure = 'render_failed'): PdfRefusal {
  return refusedBecause(code, reason);
}

/** Holds a tag that brings in what is not in the document itself. */
export function loadsFromElsewhere(html: string): boolean {
  // The sign after the name keeps words such as "<linked" out. A name at the very end of the text
  // does not match yet.
  return /<(?:link|iframe)[\t\n\f\r />]/i.test(html);
}

export function isSeen(text: string): boolean {
  return text.trim() !== '';
}

function isAbsentOr<T>(guard: Guard<T>): Guard<T | undefined> {
  return (value): value is T | undefined => value === undefined || guard(value);
}
