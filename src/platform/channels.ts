import type { Page } from './pages.ts';

/** The frame that sent a message, as it was when it sent it. */
export interface Frame {
  readonly url: string;
  /** `null` as a text for an opaque one. */
  readonly origin: string;
  /** It is the page's own document, not a frame inside it. */
  readonly top: boolean;
}

export interface ChannelEvent {
  readonly sender: Page;
  readonly senderFrame: Frame;
}

/**
 * Values keep their kinds on the way: byte buffers and views, absent against null, plain records.
 * Messages of one frame are heard in the order sent.
 */
export interface Channels {
  /** Answers requests; a second handler of the channel throws. What it throws rejects the page's promise. */
  handle(
    channel: string,
    answer: (event: ChannelEvent, ...values: unknown[]) => unknown,
  ): () => void;
  removeHandler(channel: string): void;
  /** Hears one-way messages; answers the removal. */
  on(channel: string, hear: (event: ChannelEvent, ...values: unknown[]) => void): () => void;
  /** Answers reads for which the page waits, so it must answer from memory; one for each channel. */
  answerRead(
    channel: string,
    read: (event: ChannelEvent, ...values: unknown[]) => unknown,
  ): () => void;
}
