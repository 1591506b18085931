/** The only road to the account service and to the token endpoints of the directories. */
export interface AccountHttpTransport {
  /** Every fault is an outcome: it never rejects. */
  send(request: TransportRequest): Promise<TransportOutcome>;
}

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

export type TransportOutcome = TransportAnswer | TransportFailure;

export interface TransportAnswer {
  readonly kind: 'answer';
  readonly status: number;
  /** By names in lower case; a repeated header keeps each of its values. */
  readonly headers: Readonly<Record<string, readonly string[] | undefined>>;
  readonly body: Uint8Array;
  readonly receivedAtMs: number;
}

export interface TransportFailure {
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
