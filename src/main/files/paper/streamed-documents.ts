/*
 * Takes in documents piece by piece: a page begins one and gets a token, sends slices in order,
 * and commits; the answer to the commit is the PDF or a refusal. From begin on, a document holds a
 * render slot and stands in the incoming map until take removes it. Whoever takes it out must give
 * the slot back: drop does so at once, commit after the render. A refused slice, a minute of
 * silence, an abort by the page or the slot's signal drops the whole document, and the page has to
 * begin anew.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '../../../platform/pages.ts';
import { type Outcome, refused } from '../../../shared/coded-error.ts';
import {
  HTML_TO_PDF_CHUNK_CHARS,
  HTML_TO_PDF_MAX_DOCUMENT_BYTES,
  type HtmlToPdfFailure,
  type HtmlToPdfResult,
} from '../../../shared/contracts/html-to-pdf.ts';
import { type Fields, hasExactly, isPlainRecord, whole } from '../../../shared/strict-read.ts';
import type { Clock } from '../../../shared/timers.ts';
import {
  loadsFromElsewhere,
  NO_DOCUMENT,
  NOT_SELF_CONTAINED,
  type PdfDocumentOptions,
  type PdfRefusal,
  parseHtmlToPdfOptions,
  refuse,
  TOO_LARGE,
} from './html-to-pdf-options.ts';
import { describeFailure, warn } from './render-html-to-pdf.ts';
import type { RenderSlot, RenderSlots } from './render-slots.ts';

type Answer = HtmlToPdfResult | Outcome<{ readonly token?: string }, HtmlToPdfFailure>;

interface Incoming {
  readonly token: string;
  readonly sender: Page;
  /**
   * As the page declared it at the beginning, in UTF-16 code units; a commit needs exactly as many
   * received.
   */
  readonly length: number;
  readonly options: PdfDocumentOptions;
  readonly slot: RenderSlot;
  /**
   * Handed to the render as this very array, which empties it.
   */
  readonly slices: Uint8Array[];
  /** UTF-16 code units so far. */
  received: number;
  /**
   * UTF-8 bytes of the slices so far, without a half character still carried. The size cap is
   * checked against this, as the declared length says too little: "é" is one unit but two bytes.
   */
  bytes: number;
  /** The end of what came, for a tag that begins in one slice and ends in the next. */
  tail: string;
  /** The first half of a character whose second half comes with the next slice. */
  carry: string;
  cancelTimer: () => void;
}

interface StreamedDocumentPorts {
  readonly slots: Pick<RenderSlots, 'admit'>;
  readonly render: (
    slot: RenderSlot,
    slices: Uint8Array[],
    options: PdfDocumentOptions,
  ) => Promise<HtmlToPdfResult>;
  readonly clock: Clock;
}

const IDLE_MS = 60_000;
/**
 * "<iframe" and the sign after it make eight characters, so twelve hold any part of such a tag
 * that one slice can leave unfinished.
 */
const TAIL_CHARS = 12;
/** With the tail, enough for the longest tag that is looked for. */
const HEAD_CHARS = 8;
const isLength = whole(1);

/** Documents that pages send piece by piece, each with a render slot of its own from the beginning. */
export function streamedDocuments({ slots, render, clock }: StreamedDocumentPorts) {
  const incoming = new Map<string, Incoming>();

  // A token counts only together with the page that began the document; from another page it is as
  // good as unknown.
  const owned = (sender: Page, token: unknown): Incoming | null => {
    const document = typeof token === 'string' ? incoming.get(token) : undefined;
    return document?.sender === sender ? document : null;
  };

  // The reason is for the log; the page gets the answer without it.
  function tellRefused({ reason, ...answer }: PdfRefusal): Answer {
    warn(`request refused: ${reason}`);
    return answer;
  }

  /** From here on no slice, abort or time-out reaches it. */
  function take(document: Incoming): boolean {
    document.cancelTimer();
    return incoming.delete(document.token);
  }

  function drop(document: Incoming, { reason, ...answer }: PdfRefusal): Answer {
    // Several endings can meet, and only the first finds the document still in the map. So a
    // signal that aborts during the render does nothing here: the slot stays with commit until the
    // render, which hears the same signal, has ended.
    if (take(document)) {
      document.slices.length = 0;
      document.slot.release();
      warn(`document dropped: ${reason}`);
    }
    return answer;
  }

  function waitForMore(document: Incoming) {
    document.cancelTimer();
    // Each accepted slice starts the minute again, so a long document may take longer in all.
    document.cancelTimer = clock.after(IDLE_MS, () =>
      drop(document, refuse('the page stopped sending it')),
    );
  }

  function begin(sender: Page, request: Fields): Answer {
    const { length } = request;
    if (!hasExactly(request, ['op'], ['length', 'options'])) {
      return tellRefused(refuse('the request carries an unknown key'));
    }
    if (!isLength(length)) return tellRefused(refuse(NO_DOCUMENT));
    // A text has at least as many bytes as code units, so a declared length over the cap is
    // hopeless before the first slice is sent.
    if (length > HTML_TO_PDF_MAX_DOCUMENT_BYTES) return tellRefused(refuse(TOO_LARGE, 'too_large'));
    const read = parseHtmlToPdfOptions(request.options);
    if (!read.ok) return tellRefused(read);
    if (sender.isDestroyed()) return tellRefused(refuse('the window is gone'));
    // Comes after the checks, so that none of the refusals above has a slot to give back.
    const slot = slots.admit(sender);
    if (slot === null) return refused('busy');
    const document: Incoming = {
      ...{ token: randomUUID(), sender, length, options: read.options, slot, slices: [] },
      ...{ received: 0, bytes: 0, tail: '', carry: '', cancelTimer: () => {} },
    };
    incoming.set(document.token, document);
    slot.unwanted.addEventListener('abort', () =>
      drop(document, refuse(describeFailure(slot.unwanted.reason))),
    );
    waitForMore(document);
    return { ok: true, token: document.token };
  }

  function receive(sender: Page, request: Fields): Answer {
    const document = owned(sender, request.token);
    if (document === null) return tellRefused(UNKNOWN);
    const refusal = add(document, request);
    // add may have counted the slice before it refused, so the document is not fit to go on with
    // and is dropped, not kept for another try.
    if (refusal !== null) return drop(document, refusal);
    waitForMore(document);
    return { ok: true };
  }

  async function commit(sender: Page, request: Fields): Promise<Answer> {
    const document = owned(sender, request.token);
    if (document === null) return tellRefused(UNKNOWN);
    if (!hasExactly(request, ['op', 'token'])) {
      return drop(document, refuse('the commit carries an unknown key'));
    }
    if (document.received !== document.length) {
      return drop(document, refuse('the document is incomplete'));
    }
    // Must come before the render: a second commit then finds nothing, and the idle timer cannot
    // empty the slices while they are being served.
    take(document);
    const { slot, slices, options } = document;
    try {
      return await render(slot, slices, options);
    } finally {
      slot.release();
    }
  }

  function abort(sender: Page, request: Fields): Answer {
    const document = owned(sender, request.token);
    if (document) drop(document, refuse('the page ended it'));
    // The same answer whether or not there was a document to end.
    return refused('render_failed');
  }

  // A map, not a plain object, so that an operation named "constructor" finds nothing instead of
  // an inherited member.
  const operations = new Map<unknown, (sender: Page, request: Fields) => Answer | Promise<Answer>>(
    Object.entries({ begin, chunk: receive, commit, abort }),
  );

  /** Never rejects. */
  return async (sender: Page, request: unknown): Promise<Answer> => {
    try {
      if (!isPlainRecord(request)) return tellRefused(refuse('the request is not a plain object'));
      const operation = operations.get(request.op);
      if (!operation) return tellRefused(refuse('the operation is unknown'));
      // Awaited here, so that a commit that rejects later still lands in the catch below.
      return await operation(sender, request);
    } catch (error) {
      warn(`the request failed: ${describeFailure(error)}`);
      return refused('render_failed');
    }
  };
}

const UNKNOWN = refuse('the document is unknown to this window');

/** Answers why the slice cannot be taken; null: it was. */
function add(document: Incoming, request: Fields): PdfRefusal | null {
  const { offset, text } = request;
  const { received, length, tail } = document;
  if (!hasExactly(request, ['op', 'token'], ['offset', 'text'])) {
    return refuse('a slice carries an unknown key');
  }
  // The offset is the number of code units already received: after slices of 5 and 3 the next must
  // say 8. A slice sent twice is refused as well.
  if (offset !== received) return refuse('a slice is out of order');
  if (typeof text !== 'string' || text === '' || text.length > HTML_TO_PDF_CHUNK_CHARS) {
    return refuse('a slice has the wrong size');
  }
  if (received + text.length > length) return refuse('the document is longer than declared');
  // The second search covers the seam: a slice that ends in "<ifr" and one that begins with "ame
  // src=" are harmless alone, but joined they show "<iframe ".
  if (loadsFromElsewhere(text) || loadsFromElsewhere(tail + text.slice(0, HEAD_CHARS))) {
    return refuse(NOT_SELF_CONTAINED);
  }
  document.received += text.length;
  // Joined before it is cut, so that very short slices add up: a tail of "<if" and a slice of "r"
  // leave "<ifr".
  document.tail = (tail + text.slice(-TAIL_CHARS)).slice(-TAIL_CHARS);
  const piece = document.carry + text;
  const isSplit = document.received < length && /[\uD800-\uDBFF]$/.test(piece);
  document.carry = isSplit ? piece.slice(-1) : '';
  const slice = Buffer.from(isSplit ? piece.slice(0, -1) : piece);
  document.bytes += slice.length;
  if (document.bytes > HTML_TO_PDF_MAX_DOCUMENT_BYTES) return refuse(TOO_LARGE, 'too_large');
  // Empty when the text was no more than the first half of a character, which now waits in carry.
  if (slice.length > 0) document.slices.push(slice);
  return null;
}
