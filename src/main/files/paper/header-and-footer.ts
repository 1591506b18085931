import type { PDFDocument } from 'pdf-lib';
import type { Page } from '../../../platform/pages.ts';
import { isSeen, type PdfDocumentOptions } from './html-to-pdf-options.ts';

const POINTS_PER_INCH = 72;
const NO_MARGINS = Object.freeze({ top: 0, right: 0, bottom: 0, left: 0 });

/**
 * The engine leaves the margins empty. So the page, whose document is on paper already, prints what
 * belongs there on a sheet of its own, and that is laid over every sheet of the document.
 */
export async function addToMargins(page: Page, pdf: PDFDocument, sheet: string): Promise<void> {
  const { width, height } = pdf.getPage(0).getSize();
  await page.run(`{
    const sheet = document.createElement('html');
    sheet.innerHTML = ${JSON.stringify(sheet)};
    document.replaceChild(sheet, document.documentElement);
  }`);
  const overlay = await page.printToPdf({
    size: { width: width / POINTS_PER_INCH, height: height / POINTS_PER_INCH },
    margins: NO_MARGINS,
    backgrounds: true,
    ranges: '1',
  });
  const [drawn] = await pdf.embedPdf(overlay);
  if (drawn) for (const sheet of pdf.getPages()) sheet.drawPage(drawn);
}

/** The header and the footer, as they are to be printed; "" when the margins stay empty. */
export function marginSheet(options: PdfDocumentOptions): string {
  return (['header', 'footer'] as const).map(side => templateOf(side, options)).join('');
}

/** "" for a side that shows nothing. */
function templateOf(side: 'header' | 'footer', options: PdfDocumentOptions): string {
  const { direction, lang, marginsPx, headerFooterStyle: style, [side]: text } = options;
  if (style === null || !isSeen(text)) return '';
  const inset = style.insetInlinePx ?? 0;
  const declarations = [
    'position:absolute',
    `${side === 'header' ? 'top' : 'bottom'}:${style.edgeOffsetPx}px`,
    `left:${marginsPx.left + inset}px`,
    `right:${marginsPx.right + inset}px`,
    `min-height:${style.minHeightPx}px`,
    ...['margin:0', 'padding:0', 'box-sizing:border-box'],
    ...['display:flex', 'align-items:center', 'justify-content:center', 'text-align:center'],
    ...['white-space:pre-wrap', 'overflow-wrap:anywhere'],
    `color:${style.color}`,
    `font-size:${style.fontSizePx}px`,
    `line-height:${style.lineHeight}`,
    `font-family:${style.fontFamily}`,
  ];
  const language = lang === null ? '' : ` lang="${escaped(lang)}"`;
  const css = escaped(declarations.join(';'));
  // As wide as there is room: in one that is as wide as its words, the engine may still break them.
  const words = `<span style="flex:auto">${escaped(text)}</span>`;
  return `<div dir="${direction}"${language} style="${css}">${words}</div>`;
}

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

function escaped(text: string): string {
  return text.replace(/[&<>"']/g, sign => ENTITIES[sign] ?? sign);
}
