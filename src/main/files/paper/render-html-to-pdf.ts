/*
 * Loads one document into a hidden window, waits until its pictures and fonts are there, prints it
 * and adds the outline and the margin texts to the result. renderHtmlToPdf owns the window for the
 * run and turns failures, the time limit and an abort into a refused result, whose details go to
 * the log alone. The order matters: the session is ready before it is armed, armed before the page
 * loads, and the headings are linked before printing. The array of slices is used up and is empty
 * afterwards, whatever came of it.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '../../../platform/pages.ts';
import type { Window } from '../../../platform/windows.ts';
import { refused } from '../../../shared/coded-error.ts';
import type { HtmlToPdfFailure, HtmlToPdfResult } from '../../../shared/contracts/html-to-pdf.ts';
import { HTML_TO_PDF_SCHEME } from '../../../shared/contracts/private-schemes.ts';
import { recordOf } from '../../../shared/record-of.ts';
import { type Clock, wait, within } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { PAGE_KINDS } from '../../page-gate/page-kinds.ts';
import { wholeBuffer } from '../whole-buffer.ts';
import { addToMargins, marginSheet } from './header-and-footer.ts';
import type { PdfDocumentOptions } from './html-to-pdf-options.ts';
import { addOutline, type Headings, linkHeadings } from './pdf-outline.ts';
import type { RenderSession } from './render-session.ts';
import type { RenderSlot } from './render-slots.ts';

const RENDER_MS = 120_000;
const PX_PER_INCH = 96;
/** A4 in CSS pixels. */
const SHEET = Object.freeze({ width: 794, height: 1123 });
const LOOK_AGAIN_MS = 50;

interface RenderPorts {
  readonly desktop: Pick<PageDesktop, 'windows'>;
  readonly clock: Clock;
}

/** Lays a document out in a hidden window and prints it. The slices are its text as UTF-8. */
export async function renderHtmlToPdf(
  { desktop, clock }: RenderPorts,
  { session: open, unwanted: signal }: Pick<RenderSlot, 'session' | 'unwanted'>,
  slices: Uint8Array[],
  options: PdfDocumentOptions,
): Promise<HtmlToPdfResult> {
  let session: RenderSession | null = null;
  let window: Window | null = null;
  try {
    // Opened inside the try, so that a session that cannot be had also ends as a refusal and not
    // as an exception.
    session = open();
    await session.ready();
    const address = `${HTML_TO_PDF_SCHEME}://document/${randomUUID()}`;
    const wasServed = session.arm(address, slices);
    window = openRenderWindow(desktop, session);
    const { page } = window;
    // The first of the two never fulfils, it can only reject: a renderer that dies ends the race
    // at once, with no need to wait for the time limit.
    const printed = Promise.race([end(page), print(page, { address, wasServed, options, clock })]);
    const outcome = await within(printed, RENDER_MS, { clock, signal }).catch((error: unknown) =>
      fail(`the render failed: ${describeFailure(error)}`),
    );
    // What fail returns carries "ok", what comes from within carries "end"; this tells a rejected
    // render from one that finished, ran late or was aborted.
    if ('ok' in outcome) return outcome;
    switch (outcome.end) {
      case 'done':
        return looksLikePdf(outcome.value)
          ? { ok: true, pdf: wholeBuffer(outcome.value) }
          : fail('the renderer returned something that is not a PDF');
      case 'late':
        return fail(`the render took longer than ${RENDER_MS} ms`, 'timeout');
      case 'aborted':
        return fail('the render failed: the page that asked is gone');
    }
  } catch (error) {
    return fail(`the render could not start: ${describeFailure(error)}`);
  } finally {
    // The window host itself waits with a page that has only begun to print.
    window?.destroy();
    // After the window is gone, as this begins to clear the session's data; the next run on the
    // same session waits for that in ready().
    session?.disarm();
    // Lets go of slices that were never served, for instance when the window could not be opened.
    slices.length = 0;
  }
}

export function warn(line: string): void {
  console.warn(`[html-to-pdf] ${line}`);
}

export function describeFailure(error: unknown): string {
  return error instanceof Error ? error.message.slice(0, 200) : 'unknown error';
}

function fail(line: string, code: HtmlToPdfFailure = 'render_failed') {
  warn(line);
  return refused(code);
}

function openRenderWindow({ windows }: RenderPorts['desktop'], { session }: RenderSession): Window {
  const window = windows.create({
    ...SHEET,
    show: false,
    frame: false,
    skipTaskbar: true,
    // A white one would be printed too, and hide what lies below a header.
    backgroundColor: '#00FFFFFF',
    page: { session, rule: PAGE_KINDS.paper, mediaNeedsGesture: true },
  });
  const { page } = window;
  // Keeps the document from taking its window or a frame in it to another place.
  page.on('will-frame-navigate', event => event.preventDefault());
  // The window is never shown, and a page in the background may otherwise have its timers slowed.
  page.setBackgroundThrottling(false);
  return window;
}

function end(page: Page): Promise<never> {
  return new Promise((_, reject) => {
    page.on('process-gone', () => reject(new Error('the renderer process is gone')));
  });
}

interface Printing {
  readonly address: string;
  readonly wasServed: () => boolean;
  readonly options: PdfDocumentOptions;
  readonly clock: Clock;
}

async function print(page: Page, { address, wasServed, options, clock }: Printing) {
  await page.load(address);
  // A load may end without the document having been given out; what would be printed then is some
  // other page.
  if (!wasServed()) throw new Error('the document was not served');
  page.setZoom(1);
  // The first look starts the waiting inside the page and answers false, so there is at least one
  // pause of 50 ms. The loop sets no limit of its own: RENDER_MS in renderHtmlToPdf bounds the
  // answer.
  while ((await page.value(IS_READY)) !== true) await wait(clock, LOOK_AGAIN_MS);
  const headings = await linkHeadings(page);
  const { marginsPx } = options;
  const sides = ['top', 'right', 'bottom', 'left'] as const;
  // The margins arrive in CSS pixels and are handed on in inches: 48 px become 48 / 96 = 0.5.
  const printed = await page.printToPdf({
    backgrounds: true,
    ownSize: true,
    margins: recordOf(sides, side => marginsPx[side] / PX_PER_INCH),
  });
  // Bytes that are no PDF go back untouched, so that the caller refuses them by the same test and
  // pdf-lib is not given them to parse.
  return looksLikePdf(printed) ? complete(page, printed, headings, options) : printed;
}

/** Adds what the engine leaves out. */
async function complete(
  page: Page,
  printed: Uint8Array,
  headings: Headings,
  options: PdfDocumentOptions,
): Promise<Uint8Array> {
  const sheet = marginSheet(options);
  // With neither margin texts nor headings, the engine's own bytes are the result and pdf-lib is
  // not loaded.
  if (sheet === '' && headings.length === 0) return printed;
  // Too much to read for every start of the program.
  const { PDFDocument } = await import('pdf-lib');
  const pdf = await PDFDocument.load(printed);
  await addOutline(pdf, headings);
  // Replaces the document in the page with the margin sheet, so nothing of the original can be
  // read from the page after this.
  if (sheet !== '') await addToMargins(page, pdf, sheet);
  return pdf.save();
}

/**
 * Begins at its first run to wait for the document's pictures and letters; true once all are there.
 * By its name an element can take the place of what the document has, but not of what its kind has or
 * what is set on the window itself.
 */
const IS_READY = `(() => {
  if (Object.hasOwn(globalThis, 'isReady')) return isReady;
  globalThis.isReady = false;
  const images = [...Document.prototype.querySelectorAll.call(document, 'img')];
  for (const image of images) if (image.loading === 'lazy') image.loading = 'eager';
  const settled = image => image.complete || new Promise(resolve => {
    image.addEventListener('load', resolve);
    image.addEventListener('error', resolve);
  });
  const decoded = image => image.naturalWidth > 0 && image.decode().catch(() => {});
  Promise.all(images.map(settled))
    .then(() => Promise.all(images.map(decoded)))
    .then(() => document.fonts.ready)
    .then(() => { globalThis.isReady = true; });
  return false;
})()`;

/**
 * Fewer than five bytes do no harm: subarray gives what there is, and the comparison fails.
 */
function looksLikePdf(bytes: Uint8Array): boolean {
  return Buffer.from(bytes.subarray(0, 5)).toString('latin1') === '%PDF-';
}
