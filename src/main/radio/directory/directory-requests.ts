import type { Clock } from '../../../shared/timers.ts';
import { asRadioFailure, RadioFailure, type RadioFailureCode } from '../radio-failure.ts';
import { fetchRadioJson } from '../requests/fetch-json.ts';
import type { HopPolicy } from '../requests/hop-policy.ts';
import type { RadioRequest } from '../requests/radio-request.ts';

export type DirectoryRequests = ReturnType<typeof directoryRequests>;

/** Asks the directory's hosts. A name of theirs that was found shows that the computer is online. */
export function directoryRequests({
  request,
  policy,
  clock,
}: {
  readonly request: RadioRequest;
  readonly policy: HopPolicy;
  readonly clock: Clock;
}) {
  let resolutions = 0;
  return Object.freeze({
    getJson: (url: string, signal: AbortSignal) =>
      fetchRadioJson(url, {
        request,
        policy,
        maxBytes: 2 ** 21,
        timeoutMs: 10_000,
        signal,
        clock,
        onHostResolved() {
          resolutions += 1;
        },
      }),

    /** For work that begins now: answers whose failure it was. */
    watch() {
      const before = resolutions;
      return (error: unknown) => {
        if (error instanceof RadioDirectoryFailure) return error;
        const { code, detail } = asRadioFailure(error, 'directory unreachable');
        const isOnline = code === 'blocked-by-site-filter' || resolutions > before;
        return new RadioDirectoryFailure(
          isOnline ? 'directory-unavailable' : 'network',
          code,
          detail,
        );
      };
    },
  });
}

/** Whose failure it is: the computer's own network, or the directory of a computer that is online. */
export type DirectoryFailureReason = 'network' | 'directory-unavailable';

export class RadioDirectoryFailure extends RadioFailure {
  /** What a page is told. */
  readonly reason: DirectoryFailureReason;

  constructor(reason: DirectoryFailureReason, code: RadioFailureCode, detail: string) {
    super(code, detail);
    this.name = 'RadioDirectoryFailure';
    this.reason = reason;
  }
}
