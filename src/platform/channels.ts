import {
  answerTexts,
  type Frame,
  failureTexts,
  mainBase64,
  type PageMessage,
  readPageMessage,
  readText,
} from './bridge/messages.ts';
import { unpacker } from './bridge/parcels.ts';
import { joinPieces } from './bridge/pieces.ts';
import { DesktopError } from './desktop-error.ts';
import { emitter } from './events.ts';
import type { Host } from './host.ts';
import type { Page, PageKeeper } from './pages.ts';

export interface ChannelEvent {
  readonly sender: Page;
  readonly senderFrame: Frame;
}

type Answerer = (event: ChannelEvent, ...values: unknown[]) => unknown;

/**
 * Values keep their kinds on the way: byte buffers and views, absent against null, plain records.
 * Messages of one frame are heard in the order sent.
 */
export type Channels = ReturnType<typeof createChannels>;

interface ChannelPorts {
  readonly host: Host;
  readonly pages: PageKeeper;
  /** The person took hold of the page's own title bar. */
  readonly dragWindowOf: (page: Page) => void;
}

export function createChannels({ host, pages, dragWindowOf }: ChannelPorts) {
  const handlers = new Map<string, Answerer>();
  const readers = new Map<string, Answerer>();
  const messages = emitter<Record<string, readonly [event: ChannelEvent, ...values: unknown[]]>>();
  const joining = new WeakMap<Page, (piece: string) => void>();

  host.on('page.said', ({ page: id, text: piece }) => {
    const page = pages.byId(id);
    if (page === null) return;
    const join = joining.get(page) ?? listenTo(page);
    joining.set(page, join);
    join(piece);
  });

  function listenTo(page: Page) {
    const incoming = unpacker(mainBase64);
    return joinPieces(text => receive(page, readPageMessage(text, incoming)));
  }

  function receive(page: Page, message: PageMessage | null) {
    if (message === null) return;
    if (message.kind === 'request') void answer(page, message);
    else if (message.kind === 'drag') dragWindowOf(page);
    else if (message.kind === 'send') {
      messages.tell(message.channel, eventOf(page, message), ...message.values);
    }
  }

  host.answer('page.read', ({ page: id, origin, text }) => {
    const page = pages.byId(id);
    const message = readPageMessage(text, unpacker(mainBase64));
    if (page === null || message?.kind !== 'read' || message.origin !== origin) return null;
    const read = readers.get(message.channel);
    return read ? readText(read(eventOf(page, message), ...message.values)) : null;
  });

  async function answer(page: Page, message: PageMessage) {
    const texts = await answerOf(page, message).catch(error => failureTexts(message, error));
    pages.say(page, texts);
  }

  async function answerOf(page: Page, message: PageMessage) {
    const handler = handlers.get(message.channel);
    if (handler === undefined) throw new Error(`Nothing answers "${message.channel}".`);
    return answerTexts(message, await handler(eventOf(page, message), ...message.values));
  }

  return Object.freeze({
    /** Answers requests; a second handler of the channel throws. What it throws rejects the page's promise. */
    handle: (channel: string, handler: Answerer) => take(handlers, channel, handler),
    /** Hears one-way messages; answers the removal. */
    on: messages.on,
    /** Answers reads for which the page waits, so it must answer from memory; one for each channel. */
    answerRead: (channel: string, read: Answerer) => take(readers, channel, read),
  });
}

function take(table: Map<string, Answerer>, channel: string, answer: Answerer): () => void {
  if (table.has(channel)) throw new DesktopError('DESKTOP_CHANNEL_TAKEN');
  table.set(channel, answer);
  return () => {
    if (table.get(channel) === answer) table.delete(channel);
  };
}

function eventOf(sender: Page, { url, origin, top }: PageMessage): ChannelEvent {
  return Object.freeze({ sender, senderFrame: Object.freeze({ url, origin, top }) });
}
