/*
 * Answers the calls by which pages print, become a PDF, have their picture taken or send a
 * document to be rendered. Calls about the page itself go through shownPage first. Documents come
 * whole in one call or piece by piece; both ways draw on the same slots and the same render
 * function, so a page has one document under way at a time, whichever way it chose.
 */
import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Page } from '../../../platform/pages.ts';
import type { PrintOptions } from '../../../platform/paper.ts';
import { refused } from '../../../shared/coded-error.ts';
import type { HtmlToPdfResult } from '../../../shared/contracts/html-to-pdf.ts';
import { paper, wholeHtmlToPdf } from '../../../shared/contracts/page-bridge/file-families.ts';
import { fieldsOf } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { type PdfDocumentOptions, parseHtmlToPdfRequest } from './html-to-pdf-options.ts';
import { printPage } from './print-page.ts';
import { renderHtmlToPdf, warn } from './render-html-to-pdf.ts';
import { renderSession } from './render-session.ts';
import { type RenderSlot, renderSlots } from './render-slots.ts';
import { streamedDocuments } from './streamed-documents.ts';

/** Pages print themselves, take pictures of themselves and have documents made into PDFs. */
export function registerPrintCaptureIpc(ground: PageModuleGround): PageModule {
  const { desktop, clock } = ground;
  const { channels, sessions, windows } = desktop;
  // Runs at the first use of a slot, not here; renderSlots keeps what it returns. Slots 0 and 1
  // thus have a partition each, and two documents laid out at once share no session.
  const slots = renderSlots(index =>
    renderSession(sessions.fromPartition(`vimra-pdf-render-slot-${index}`), clock),
  );
  const render = (slot: RenderSlot, slices: Uint8Array[], options: PdfDocumentOptions) =>
    renderHtmlToPdf(ground, slot, slices, options);
  const answerStream = streamedDocuments({ slots, render, clock });

  // Null for a sender that has no window; printing then does nothing, and the PDF and picture
  // calls answer null.
  const shownPage = ({ sender }: ChannelEvent): Page | null =>
    windows.ofPage(sender) ? sender : null;

  async function renderWhole(
    sender: Page,
    document: unknown,
    options: unknown,
  ): Promise<HtmlToPdfResult> {
    const read = parseHtmlToPdfRequest(document, options);
    if (!read.ok) {
      warn(`request refused: ${read.reason}`);
      return refused(read.code);
    }
    const slot = slots.admit(sender);
    if (slot === null) return refused('busy');
    try {
      // Awaited, so that the slot is given back after the render has ended and not as it starts.
      // Without the release the page would hear "busy" from then on.
      return await render(slot, [Buffer.from(read.html)], read.options);
    } finally {
      slot.release();
    }
  }

  /** Whether the person prints in the end is between them and the dialog. */
  const print = (page: Page | null, how: PrintOptions) => {
    if (page === null) return;
    // The backgrounds come after the spread, so nothing in the given options turns them off.
    const printed = printPage(desktop, page, windows.ofPage(page), { ...how, backgrounds: true });
    // printPage has already dealt with telling the person; this only keeps the rejection from
    // going unhandled.
    printed.catch(() => {});
  };

  channels.answer(paper.printDocument, (event, options) => {
    const { silent, landscape } = fieldsOf(options);
    print(shownPage(event), { silent: Boolean(silent), landscape: Boolean(landscape) });
  });
  // By the button above a file that it shows.
  desktop.made.onPageWindow(({ page }) => page.on('wants-print', () => print(page, {})));
  channels.answer(paper.printToPDF, async (event, options) => {
    const landscape = Boolean(fieldsOf(options).landscape);
    return (await shownPage(event)?.printToPdf({ landscape, backgrounds: true })) ?? null;
  });
  channels.answer(wholeHtmlToPdf, ({ sender }, document, options) =>
    renderWhole(sender, document, options),
  );
  channels.answer(paper.htmlToPdf, ({ sender }, request) => answerStream(sender, request));
  channels.answer(
    paper.captureScreenshot,
    async event => (await shownPage(event)?.capture()) ?? null,
  );
  return Object.freeze({
    name: 'print and capture',
    // Only aborts the signals. The slots come back as each render ends or each unfinished document
    // is dropped.
    closeWindows: () => slots.endAll('the workspace is being locked'),
  });
}
