import type { Fields } from '../../../../shared/strict-read.ts';
import { parseJsonObject } from './encoding.ts';

/** The only road to the account service, and to those who sign people in or have their mailboxes. */
export interface AccountHttpTransport {
  /** Every fault is an outcome: it never rejects. */
  send(request: TransportRequest): Promise<TransportOutcome>;
}

/** Each reaches its own origins only, so that nothing meant for one place can travel to another. */
export type TransportTo = (allowedOrigins: readonly string[]) => AccountHttpTransport;

export interface TransportRequest {
  readonly method: string;
  readonly url: string;
  /** By names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: Uint8Array | undefined;
  readonly maxAnswerBytes: number;
  /** For the whole exchange, to the last byte of the answer. */
  readonly timeoutMs: number;
  readonly signal?: AbortSignal | undefined;
}

/** A form sent to an endpoint that answers in JSON, as all those of sign-ins do. */
export function formRequest(
  url: string,
  form: Readonly<Record<string, string>>,
  limits: Pick<TransportRequest, 'maxAnswerBytes' | 'timeoutMs' | 'signal'>,
): TransportRequest {
  return {
    method: 'POST',
    url,
    headers: { 'content-type': 'application/x-www-form-urlencoded', accept: 'application/json' },
    body: Buffer.from(new URLSearchParams(form).toString()),
    ...limits,
  };
}

export type TransportOutcome = TransportAnswer | TransportFailure;

export interface TransportAnswer {
  readonly kind: 'answer';
  readonly status: number;
  /** By names in lower case; a repeated header keeps each of its values. */
  readonly headers: Readonly<Record<string, readonly string[] | undefined>>;
  readonly body: Uint8Array;
  readonly receivedAtMs: number;
}

interface TransportFailure {
  readonly kind: 'failed';
  readonly reason: TransportFailureReason;
  /** The request may have reached the server, so what it carried may be spent. */
  readonly sent: boolean;
}

export type TransportFailureReason =
  | 'address-not-allowed'
  | 'aborted'
  | 'connect-failed'
  | 'connection-lost'
  | 'timeout'
  | 'answer-too-large';

/** The header's one value; none for a header that is missing or repeated. */
export function singleHeader({ headers }: TransportAnswer, name: string): string | null {
  const values = headers[name] ?? [];
  return values.length === 1 ? (values[0] ?? null) : null;
}

/** The JSON object that the answer says it holds. */
export function jsonObjectOf(answer: TransportAnswer): Fields | null {
  const [mediaType = ''] = singleHeader(answer, 'content-type')?.split(';') ?? [];
  const isJson = mediaType.trim().toLowerCase() === 'application/json';
  return isJson ? parseJsonObject(answer.body) : null;
}

/** A time as HTTP headers write it, in milliseconds; null for any other text, and before 1970. */
export function httpDateMs(value: string): number | null {
  const time = HTTP_DATE.test(value) ? Date.parse(value) : Number.NaN;
  return time >= 0 ? time : null;
}

const HTTP_DATE =
  /^(?:Mon|Tue|Wed|Thu|Fri|Sat|Sun), \d{2} (?:Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec) \d{4} \d{2}:\d{2}:\d{2} GMT$/;
