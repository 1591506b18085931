import { type Clock, within } from '../../../shared/timers.ts';
import { fromFirstFrame } from '../formats/first-frame.ts';
import { icyMetadataStripper } from '../formats/icy-metadata.ts';
import { RadioFailure } from '../radio-failure.ts';
import type { OpenedStation } from './open-station.ts';

/** An opened station on its way to the page; whatever ends it ends its connection. */
export interface ServedStation {
  /** The music alone. The station is read only when the next piece is asked for. */
  readonly body: AsyncIterable<Uint8Array>;
  stop(): void;
  /** The page hears of a broken stream, not of its end. */
  fail(error: Error): void;
}

export function serveStation(
  { hop, contentType, metaint }: OpenedStation,
  {
    clock,
    onMetadata,
    onEnd,
  }: {
    readonly clock: Clock;
    readonly onMetadata: (block: Uint8Array) => void;
    readonly onEnd: () => void;
  },
): ServedStation {
  const upstream = hop.response.body[Symbol.asyncIterator]();
  const stripper = metaint > 0 ? icyMetadataStripper(metaint, onMetadata) : null;
  const begin = fromFirstFrame(contentType);
  const ending = new AbortController();
  const { signal } = ending;
  let failure: Error | null = null;
  let pieces: readonly Uint8Array[] = [];

  function end(error: Error | null = null) {
    if (signal.aborted) return;
    failure = error;
    ending.abort();
    hop.abort();
    onEnd();
  }

  async function pull() {
    try {
      const read = await within(upstream.next(), RADIO_STALL_TIMEOUT_MS, { clock, signal });
      if (signal.aborted || read.end === 'aborted') return;
      if (read.end === 'late') {
        end(new RadioFailure('network', 'the station stopped sending audio'));
      } else if (read.value.done) {
        end();
      } else {
        pieces = begin(stripper ? stripper.push(read.value.value) : [read.value.value]);
      }
    } catch (error) {
      end(error instanceof Error ? error : new RadioFailure('network', 'the stream broke'));
    }
  }

  async function next(): Promise<IteratorResult<Uint8Array, undefined>> {
    while (!signal.aborted) {
      const [piece, ...rest] = pieces;
      pieces = rest;
      if (piece === undefined) await pull();
      else if (piece.length > 0) return { done: false, value: piece };
    }
    if (failure) throw failure;
    return { done: true, value: undefined };
  }

  return {
    body: {
      // Not a generator: its end would wait for the read under way, or, unread, for nothing at all.
      [Symbol.asyncIterator]: () => ({
        next,
        async return() {
          end();
          return { done: true, value: undefined };
        },
      }),
    },
    stop: () => end(),
    fail: end,
  };
}

const RADIO_STALL_TIMEOUT_MS = 20_000;
