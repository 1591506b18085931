import type { UpdateChannel } from './update-manifest.ts';

/** The feed's short-lived word on which manifest is the current one. */
export interface UpdateTimestamp {
  readonly channel: UpdateChannel;
  readonly manifestSha256: string;
  readonly manifestSequence: number;
  readonly issuedAt: number;
  readonly expiresAt: number;
}
