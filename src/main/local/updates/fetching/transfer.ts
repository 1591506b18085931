/** Asks the feed through the updater's own session; rejects at a redirect, a fault or an abort. */
export type UpdateFetch = (
  address: string,
  request: {
    readonly redirect: 'error';
    readonly signal: AbortSignal;
    readonly headers: Readonly<Record<string, string>>;
  },
) => Promise<UpdateAnswer>;

/** What a `Response` has. */
export interface UpdateAnswer {
  readonly status: number;
  readonly headers: { get(name: string): string | null };
  readonly body: ReadableStream<Uint8Array> | null;
}

/** When a transfer that hardly moves is given up. */
export interface TransferBounds {
  /** For the head of the answer, and for each further piece. */
  readonly stallTimeoutMs: number;
  readonly minBytesPerSecond: number;
  /** Only after this time is the speed judged. */
  readonly rateGraceMs: number;
}
