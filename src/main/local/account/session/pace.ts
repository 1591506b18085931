import { backoffDelay } from '../../../../shared/backoff.ts';
import { leftOf, NO_SPAN, type Span, spanFrom } from '../../../../shared/spans.ts';
import type { AccountRefusal } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { SessionKeeperPorts } from './session-keeper.ts';

export type Pace = ReturnType<typeof pace>;

/** How soon the service is asked again: never in a rush, neither from one computer nor from all. */
export function pace({ scheduler, timing }: Pick<SessionKeeperPorts, 'scheduler' | 'timing'>) {
  const { now, random } = scheduler;
  let failures = 0;
  let deferred: { readonly refusal: AccountRefusal; readonly span: Span } | null = null;
  let wakeSpread: Span = NO_SPAN;

  function waitAfterFailure(waitSeconds = 0): number {
    const delay = backoffDelay(failures, timing, random());
    return Math.max(delay, Math.min(waitSeconds * 1000, timing.backoffCapMs));
  }

  return Object.freeze({
    /** Counts a failure in a row and lets no renewal go out for a while; answers the count. */
    defer(refusal: AccountRefusal) {
      failures += 1;
      deferred = { refusal, span: spanFrom(now(), waitAfterFailure(refusal.retryAfterSeconds)) };
      return failures;
    },
    /** The refusal with the seconds left, while renewals wait. */
    deferral() {
      if (deferred === null) return null;
      const left = leftOf(deferred.span, now());
      const { code, rateLimit } = deferred.refusal;
      return left > 0 ? failed(code, Math.ceil(left / 1000), rateLimit) : null;
    },
    /** Counts a failure in a row. */
    countFailure() {
      failures += 1;
    },
    /**
     * Longer with each failure, and as long as the service asks, but never longer than after many
     * failures: it may be well again a moment later, and the person tries again.
     */
    waitAfterFailure,
    /** After a wake the computers come back together: answers this one's share of the time. */
    spreadAfterWake() {
      const spread = random() * timing.resumeSpreadMs;
      wakeSpread = spanFrom(now(), spread);
      return spread;
    },
    /** How long the first renewal after a wake still waits. */
    spreadLeft: () => leftOf(wakeSpread, now()),
    /** Something went well, or concerns another sign-in. */
    clear() {
      failures = 0;
      deferred = null;
      wakeSpread = NO_SPAN;
    },
  });
}

/** The time, a quarter more or less. */
export function jittered(ms: number, random: () => number): number {
  return ms * (0.75 + random() / 2);
}
