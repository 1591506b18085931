import type { InstallAttempts, ServiceState } from '../service-state.ts';

type Attempts = Pick<ServiceState, 'attempts'>;

/** How often this version's installer was started. */
export function attemptsFor({ attempts }: Attempts, version: string): number {
  return attempts?.version === version ? attempts.count : 0;
}

export function oneAttemptMore(state: Attempts, version: string, nowMs: number): InstallAttempts {
  const lastAtMs = Math.max(0, Math.trunc(nowMs));
  return Object.freeze({ version, count: attemptsFor(state, version) + 1, lastAtMs });
}

/** What changes once an update no longer waits; a refused file is never downloaded again. */
export function withoutPending(
  { refused }: Pick<ServiceState, 'refused'>,
  refusedSha512: string | null,
): Pick<ServiceState, 'pending' | 'attempts' | 'refused'> {
  return {
    pending: null,
    attempts: null,
    refused: refusedSha512 === null ? refused : [...refused, refusedSha512],
  };
}
