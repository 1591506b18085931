import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Page } from '../../../platform/pages.ts';
import { refused } from '../../../shared/coded-error.ts';
import type { HtmlToPdfResult } from '../../../shared/contracts/html-to-pdf.ts';
import { PRINT_CHANNELS } from '../../../shared/contracts/page-file-channels.ts';
import { fieldsOf } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { type PdfDocumentOptions, parseHtmlToPdfRequest } from './html-to-pdf-options.ts';
import { renderHtmlToPdf, warn } from './render-html-to-pdf.ts';
import { renderSession } from './render-session.ts';
import { type RenderSlot, renderSlots } from './render-slots.ts';
import { streamedDocuments } from './streamed-documents.ts';

const RENDER_FAILED = refused('render_failed');

/** Pages print themselves, take pictures of themselves and have documents made into PDFs. */
export function registerPrintCaptureIpc(ground: PageModuleGround): PageModule {
  const { desktop, clock, isTrustedShellSender, isTrustedPageSender } = ground;
  const { channels, sessions, windows } = desktop;
  const slots = renderSlots(index =>
    renderSession(sessions.fromPartition(`vimra-pdf-render-slot-${index}`), clock),
  );
  const render = (slot: RenderSlot, slices: Uint8Array[], options: PdfDocumentOptions) =>
    renderHtmlToPdf(ground, slot, slices, options);
  const answerStream = streamedDocuments({ slots, render, clock });

  /** Of the workspace's own page. */
  const shownPage = (event: ChannelEvent): Page | null =>
    isTrustedShellSender(event) && windows.ofPage(event.sender) ? event.sender : null;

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
      return await render(slot, [Buffer.from(read.html)], read.options);
    } finally {
      slot.release();
    }
  }

  channels.handle(PRINT_CHANNELS.document, async (event, options) => {
    const { silent, landscape } = fieldsOf(options);
    const how = { silent: Boolean(silent), landscape: Boolean(landscape), backgrounds: true };
    // Whether the person prints in the end is between them and the dialog.
    shownPage(event)
      ?.print(how)
      .catch(() => {});
  });
  channels.handle(PRINT_CHANNELS.toPdf, async (event, options) => {
    const landscape = Boolean(fieldsOf(options).landscape);
    return (await shownPage(event)?.printToPdf({ landscape, backgrounds: true })) ?? null;
  });
  channels.handle(PRINT_CHANNELS.wholeHtmlToPdf, async (event, document, options) =>
    isTrustedPageSender(event) ? renderWhole(event.sender, document, options) : RENDER_FAILED,
  );
  channels.handle(PRINT_CHANNELS.htmlToPdf, async (event, request) =>
    isTrustedPageSender(event) ? answerStream(event.sender, request) : RENDER_FAILED,
  );
  channels.handle(
    PRINT_CHANNELS.screenshot,
    async event => (await shownPage(event)?.capture()) ?? null,
  );
  return Object.freeze({
    name: 'print and capture',
    closeWindows: () => slots.endAll('the workspace is being locked'),
  });
}
