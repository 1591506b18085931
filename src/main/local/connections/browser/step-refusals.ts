import {
  type ReasonedRefusal,
  type Refusal,
  refused,
  refusedBecause,
} from '../../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../../shared/contracts/connection-providers.ts';
import type { ToldEvent } from '../../log/event-vocabulary.ts';
import type { NetworkState } from '../../parts/part.ts';

/** Refuses what would show the person their browser, and tells the log why. */
export interface StepRefusals<Code extends string> {
  refuse(provider: ConnectionProvider, refusal: ReasonedRefusal<Code>): Refusal<Code>;
  /** Null where a step may begin now; `missing` is what this build lacks for it. */
  atStart(provider: ConnectionProvider, missing: string | null): Refusal<Code> | null;
}

export interface StepRefusalsPorts<Code extends string> {
  readonly isUnlocked: () => boolean;
  readonly isAsleep: () => boolean;
  readonly network: NetworkState;
  readonly codes: Readonly<Record<'notReady' | 'unavailable', Code>>;
  readonly log: (event: ToldEvent<'connect-failed'>) => void;
}

export function stepRefusals<Code extends string>({
  isUnlocked,
  isAsleep,
  network,
  codes,
  log,
}: StepRefusalsPorts<Code>): StepRefusals<Code> {
  function reasonNow(missing: string | null): ReasonedRefusal<Code> | null {
    if (!isUnlocked()) return refusedBecause(codes.notReady, 'workspace-locked');
    if (missing !== null) return refusedBecause(codes.notReady, missing);
    const away = isAsleep() ? 'asleep' : network.isOnline() ? null : 'offline';
    return away && refusedBecause(codes.unavailable, away, OUT_OF_REACH_SECONDS);
  }

  function refuse(
    provider: ConnectionProvider,
    { code, reason, retryAfterSeconds }: ReasonedRefusal<Code>,
  ) {
    log({ event: 'connect-failed', provider, code: reason });
    return refused(code, retryAfterSeconds);
  }

  return Object.freeze<StepRefusals<Code>>({
    refuse,
    atStart(provider, missing) {
      const reason = reasonNow(missing);
      return reason && refuse(provider, reason);
    },
  });
}

/** How soon asking again makes sense. */
const OUT_OF_REACH_SECONDS = 30;
