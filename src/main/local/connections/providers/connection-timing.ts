import type { Ranges } from '../../configuration/checked-settings.ts';
import type { TokenKeeperTiming } from '../tokens/token-keeper.ts';

export const DEFAULT_CONNECTION_TIMING = Object.freeze({
  requestTimeoutMs: 15_000,
  backoffBaseMs: 10_000,
  backoffCapMs: 3_600_000,
  resumeSpreadMs: 3_000,
  validityMarginMs: 30_000,
} satisfies TokenKeeperTiming);

export const CONNECTION_TIMING_RANGES: Ranges<keyof TokenKeeperTiming> = Object.freeze({
  // A renewal ends while the shell may still answer the ask that waits for it.
  requestTimeoutMs: [200, 20_000],
  backoffBaseMs: [10, 3_600_000],
  backoffCapMs: [10, 3_600_000],
  resumeSpreadMs: [0, 60_000],
  validityMarginMs: [0, 120_000],
});
