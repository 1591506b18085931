import type { Outcome } from '../coded-error.ts';

/**
 * A page has one document without outside parts rendered to an A4 PDF. The text crosses in slices,
 * each answered before the next. Lengths and offsets count UTF-16 code units.
 */
export const HTML_TO_PDF_PROTOCOL = 'html-to-pdf-v1';
export const HTML_TO_PDF_MAX_DOCUMENT_BYTES = 100 * 1024 * 1024;
export const HTML_TO_PDF_CHUNK_CHARS = 1024 * 1024;
export const HTML_TO_PDF_FAILURE_CODES = Object.freeze([
  'timeout',
  'too_large',
  'render_failed',
  'busy',
] as const);
export type HtmlToPdfFailure = (typeof HTML_TO_PDF_FAILURE_CODES)[number];
export type HtmlToPdfResult = Outcome<{ readonly pdf: ArrayBuffer }, HtmlToPdfFailure>;

export interface HtmlToPdfOptions {
  readonly marginsPx: Readonly<Record<'top' | 'right' | 'bottom' | 'left', number>>;
  readonly direction: 'rtl' | 'ltr';
  readonly lang?: string;
  readonly header?: string;
  readonly footer?: string;
  /** Required as soon as the header or the footer shows something. */
  readonly headerFooterStyle?: {
    readonly fontSizePx: number;
    readonly lineHeight: number;
    readonly edgeOffsetPx: number;
    readonly minHeightPx: number;
    readonly color: string;
    readonly fontFamily: string;
    readonly insetInlinePx?: number;
  };
}
