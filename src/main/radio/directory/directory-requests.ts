import type { Clock } from '../../../shared/timers.ts';
import { asRadioFailure } from '../radio-failure.ts';
import { fetchRadioJson } from '../requests/fetch-json.ts';
import type { HopPolicy } from '../requests/hop-policy.ts';
import type { RadioRequest } from '../requests/radio-request.ts';
import { RadioDirectoryFailure } from './directory-failure.ts';

export interface DirectoryRequests {
  getJson(url: string, signal: AbortSignal): Promise<unknown>;
  /** For work that begins now: answers whose failure it was. */
  watch(): (error: unknown) => RadioDirectoryFailure;
}

/** Asks the directory's hosts. A name of theirs that was found shows that the computer is online. */
export function directoryRequests({
  request,
  policy,
  clock,
}: {
  readonly request: RadioRequest;
  readonly policy: HopPolicy;
  readonly clock: Clock;
}): DirectoryRequests {
  let resolutions = 0;
  return Object.freeze<DirectoryRequests>({
    getJson: (url, signal) =>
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

    watch() {
      const before = resolutions;
      return error => {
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
