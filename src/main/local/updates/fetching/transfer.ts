import { type Clock, systemClock, within } from '../../../../shared/timers.ts';
import { LocalUpdateError } from '../update-error.ts';

/** Asks the feed through the updater's own session; rejects at a redirect, a fault or an abort. */
export type UpdateFetch = (
  address: string,
  request: { readonly signal: AbortSignal; readonly headers: Readonly<Record<string, string>> },
) => Promise<UpdateAnswer>;

interface UpdateAnswer {
  readonly status: number;
  header(name: string): string | null;
  /** The next piece is asked for once this one is dealt with. It ends with the request's signal. */
  readonly body: AsyncIterable<Uint8Array>;
}

export interface TransferOptions {
  readonly signal: AbortSignal;
  readonly bounds?: Partial<TransferBounds> | undefined;
  readonly clock?: Clock | undefined;
}

/** When a transfer that hardly moves is given up. */
interface TransferBounds {
  /** For the head of the answer, and for each further piece. */
  readonly stallTimeoutMs: number;
  readonly minBytesPerSecond: number;
  /** Only after this time is the speed judged. */
  readonly rateGraceMs: number;
}

export interface Transfer extends UpdateAnswer {
  /** Of the body, as announced: 0 where nothing is, infinite where it can't be read. */
  readonly declaredLength: number;
}

/** Asks once and hands the answer on; however `take` ends, nothing more is received then. */
export async function transfer<T>(
  fetchImpl: UpdateFetch,
  address: string,
  {
    kind,
    headers,
    signal,
    bounds,
    clock = systemClock,
  }: TransferOptions & {
    readonly kind: keyof typeof INTERRUPTED;
    readonly headers: Readonly<Record<string, string>>;
  },
  take: (answer: Transfer) => Promise<T>,
): Promise<T> {
  const { stallTimeoutMs, minBytesPerSecond, rateGraceMs } = resolveBounds(bounds);
  const begun = clock.elapsed();
  const ended = new AbortController();

  async function boundedWait<Step>(step: () => Promise<Step>, failure: string): Promise<Step> {
    const raced = await within(Promise.resolve().then(step), stallTimeoutMs, {
      clock,
      signal,
    }).catch(() => null);
    if (raced?.end === 'done') return raced.value;
    throw raced?.end === 'late' ? stalled(kind) : downloadFailed(failure);
  }

  function checkRate(received: number) {
    const elapsed = clock.elapsed() - begun;
    const tooSlow = (received * 1000) / elapsed < minBytesPerSecond;
    if (elapsed >= rateGraceMs && tooSlow) throw stalled(`${kind}-rate`);
  }

  async function* read(body: UpdateAnswer['body']) {
    const pieces = body[Symbol.asyncIterator]();
    let received = 0;
    for (;;) {
      const { done, value } = await boundedWait(() => pieces.next(), INTERRUPTED[kind]);
      if (done) return;
      yield value;
      received += value.length;
      checkRate(received);
    }
  }

  try {
    const request = { headers, signal: AbortSignal.any([signal, ended.signal]) };
    const { status, header, body } = await boundedWait(() => fetchImpl(address, request), kind);
    const length = declaredLength(header('content-length'));
    return await take({ status, header, declaredLength: length, body: read(body) });
  } finally {
    ended.abort();
  }
}

export function downloadFailed(detail: string): LocalUpdateError {
  return new LocalUpdateError('LOCAL_UPDATE_DOWNLOAD_FAILED', detail);
}

const DEFAULT_STALL_TIMEOUT_MS = 60_000;
const DEFAULT_MIN_BYTES_PER_SECOND = 4096;
const DEFAULT_RATE_GRACE_MS = 60_000;

/** What a broken-off body is called. */
const INTERRUPTED = { manifest: 'manifest', file: 'file-interrupted' } as const;

function resolveBounds({
  stallTimeoutMs,
  minBytesPerSecond,
  rateGraceMs,
}: Partial<TransferBounds> = {}): TransferBounds {
  const orDefault = (value: number | undefined, usual: number) =>
    value !== undefined && Number.isFinite(value) && value > 0 ? value : usual;
  return {
    stallTimeoutMs: orDefault(stallTimeoutMs, DEFAULT_STALL_TIMEOUT_MS),
    minBytesPerSecond: orDefault(minBytesPerSecond, DEFAULT_MIN_BYTES_PER_SECOND),
    rateGraceMs: orDefault(rateGraceMs, DEFAULT_RATE_GRACE_MS),
  };
}

function declaredLength(header: string | null): number {
  if (header === null) return 0;
  return /^\d{1,15}$/.test(header) ? Number(header) : Number.POSITIVE_INFINITY;
}

function stalled(detail: string): LocalUpdateError {
  return new LocalUpdateError('LOCAL_UPDATE_DOWNLOAD_STALLED', detail);
}
