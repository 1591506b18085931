import type { ServiceRefusalCode } from '../../src/main/local/account/service/account-codes.ts';

/** Ends a request with one of the service's codes. */
export class Refusal extends Error {
  readonly code: ServiceRefusalCode;
  readonly retryAfterSeconds: number | null;

  constructor(code: ServiceRefusalCode, retryAfterSeconds: number | null = null) {
    super(code);
    this.code = code;
    this.retryAfterSeconds = retryAfterSeconds;
  }
}

/** What a request must bring or be, else it is refused so. */
export function insist(holds: unknown, code: ServiceRefusalCode): asserts holds {
  if (!holds) throw new Refusal(code);
}
