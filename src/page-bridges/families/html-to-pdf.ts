/*
 * Carries an HTML document to the main side in pieces of text and gives back the PDF or a coded
 * refusal. Unusable input is turned down before anything is sent; the rest runs through
 * callInSlices, which draws its steps from textSlices and has the readers below turn answers into
 * results.
 */
import { refused } from '../../shared/coded-error.ts';
import {
  HTML_TO_PDF_CHUNK_CHARS,
  HTML_TO_PDF_FAILURE_CODES,
  HTML_TO_PDF_MAX_DOCUMENT_BYTES,
  type HtmlToPdfResult,
} from '../../shared/contracts/html-to-pdf.ts';
import { paper } from '../../shared/contracts/page-bridge/file-families.ts';
import type { Shaped } from '../../shared/contracts/page-bridge/page-call.ts';
import type { MainSide } from '../main-side.ts';
import { closedFailure, isSuccess } from './closed-answers.ts';
import { callInSlices } from './sliced-call.ts';

const RENDER_FAILED = refused('render_failed');

export function htmlToPdf({ request }: MainSide): Shaped<typeof paper>['htmlToPdf'] {
  return async (document, options) => {
    if (typeof document !== 'string' || document === '') return RENDER_FAILED;
    // Length counts UTF-16 units, of which a text never has more than UTF-8 bytes, so nothing that
    // fits in bytes is refused here.
    if (document.length > HTML_TO_PDF_MAX_DOCUMENT_BYTES) return refused('too_large');
    return callInSlices({
      ask: step => request(paper.htmlToPdf, step),
      begin: { length: document.length, options },
      slices: textSlices(document),
      read: { beginRefused: closedFailureOf, sliceRefused: closedFailureOf, end: closedResult },
      failed: RENDER_FAILED,
    });
  };
}

function* textSlices(document: string) {
  for (let offset = 0, end = 0; offset < document.length; offset = end) {
    end = sliceEnd(document, offset);
    yield { offset, text: document.slice(offset, end) };
  }
}

/** Never between the halves of one character: alone, neither would survive the way. */
function sliceEnd(document: string, start: number): number {
  // With chunks of 4 and "abc", an emoji and "d", the cut at 4 would split the emoji, so this
  // slice is "abc" and the next starts at 3.
  const end = Math.min(start + HTML_TO_PDF_CHUNK_CHARS, document.length);
  const last = document.charCodeAt(end - 1);
  return end < document.length && last >= 0xd800 && last <= 0xdbff ? end - 1 : end;
}

function closedFailureOf(answer: unknown) {
  return closedFailure(answer, HTML_TO_PDF_FAILURE_CODES, 'render_failed');
}

function closedResult(answer: unknown): HtmlToPdfResult {
  if (!isSuccess(answer)) return closedFailureOf(answer);
  return answer.pdf instanceof ArrayBuffer ? { ok: true, pdf: answer.pdf } : RENDER_FAILED;
}
