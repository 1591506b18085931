/*
 * Decides whether a step that needs the browser may begin, and turns a refusal into a log entry
 * and a coded answer. `atStart` looks for an obstacle and hands it to `refuse`, which callers can
 * also use directly for a refusal they got elsewhere.
 */
import { type ReasonedRefusal, refused, refusedBecause } from '../../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../../shared/contracts/connection-providers.ts';
import type { NetworkState } from '../../parts/part.ts';
import { CODES_OF, type ConnectionCode, type ConnectionWord } from '../connection-codes.ts';
import type { ConnectionLog } from '../connection-log.ts';

export type StepRefusals = ReturnType<typeof stepRefusals>;

interface StepRefusalsPorts {
  readonly isUnlocked: () => boolean;
  readonly isAsleep: () => boolean;
  readonly network: NetworkState;
  readonly word: ConnectionWord;
  readonly log: ConnectionLog;
}

/** Refuses what would show the person their browser, and tells the log why. */
export function stepRefusals({ isUnlocked, isAsleep, network, word, log }: StepRefusalsPorts) {
  const codes = CODES_OF[word];

  // The first obstacle wins, so a locked workspace that is also offline gets `NOT_READY` without a
  // wait, not `PROVIDER_UNAVAILABLE` with 30 seconds.
  function reasonNow(missing: string | null): ReasonedRefusal<ConnectionCode> | null {
    if (!isUnlocked()) return refusedBecause(`${codes}_NOT_READY`, 'workspace-locked');
    if (missing !== null) return refusedBecause(`${codes}_NOT_READY`, missing);
    const away = isAsleep() ? 'asleep' : network.isOnline() ? null : 'offline';
    // Awake and online leaves `away` null, and that null tells the caller to go on.
    return away && refusedBecause(`${codes}_PROVIDER_UNAVAILABLE`, away, OUT_OF_REACH_SECONDS);
  }

  function refuse(
    provider: ConnectionProvider,
    { code, reason, retryAfterSeconds }: ReasonedRefusal<ConnectionCode>,
  ) {
    // The detailed reason ends here: the answer below carries just the code and the wait.
    log({ event: 'connect-failed', provider, code: reason });
    return refused(code, retryAfterSeconds);
  }

  return Object.freeze({
    refuse,
    /** Null where a step may begin now; `missing` is what this build lacks for it. */
    atStart(provider: ConnectionProvider, missing: string | null) {
      const reason = reasonNow(missing);
      return reason && refuse(provider, reason);
    },
  });
}

/** How soon asking again makes sense. */
const OUT_OF_REACH_SECONDS = 30;
