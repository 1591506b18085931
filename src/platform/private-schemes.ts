import type { Host } from './host.ts';
import type { HostEvents } from './protocol/events.ts';

export interface SchemeRequest {
  readonly url: string;
  readonly method: string;
}

/** Null: there is nothing. The pieces of a body are taken one after the other, each once. */
export type SchemeAnswer =
  | { readonly type: string; readonly body: Iterable<Uint8Array> }
  | { readonly redirect: string }
  | null;

/** One that throws answers as if there were nothing. */
export type SchemeHandler = (request: SchemeRequest) => SchemeAnswer | Promise<SchemeAnswer>;

const MOST_BYTES = 1024 * 1024;

/** Hands the answer over; it ends early when the page does not want it any more. */
export async function answerScheme(
  host: Host,
  { request, url, method }: HostEvents['scheme.asked'],
  handler: SchemeHandler | undefined,
): Promise<void> {
  try {
    const answer = (await handler?.({ url, method })) ?? null;
    if (answer === null) host.tell('scheme.refuse', { request });
    else if ('redirect' in answer) host.tell('scheme.redirect', { request, url: answer.redirect });
    else {
      for (const piece of answer.body) {
        for (let at = 0; at < piece.length; at += MOST_BYTES) {
          const data = Buffer.from(piece.subarray(at, at + MOST_BYTES)).toString('base64');
          // One at a time: nobody holds them all twice, and other orders pass in between.
          await host.call('scheme.add', { request, data });
        }
      }
      host.tell('scheme.answer', { request, type: answer.type });
    }
  } catch {
    host.tell('scheme.refuse', { request });
  }
}
