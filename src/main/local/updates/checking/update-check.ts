import type { Clock } from '../../../../shared/timers.ts';
import type { UpdateFeed } from '../feed/feed-addresses.ts';
import type { TransferBounds, UpdateFetch } from '../fetching/transfer.ts';
import type { UpdateTrustRoot } from '../signed/update-keys.ts';
import type { UpdateChannel } from '../signed/update-manifest.ts';
import type { Version } from '../signed/version.ts';
import type { LocalUpdateCode } from '../update-error.ts';
import type { UpdateDecision, UpdateTarget } from './update-decision.ts';

export interface UpdateCheckOptions {
  readonly fetchImpl: UpdateFetch;
  readonly feed: UpdateFeed;
  readonly trust: UpdateTrustRoot;
  readonly channel: UpdateChannel;
  readonly installed: Version;
  readonly target: UpdateTarget;
  readonly sequenceFloor: number;
  /** Where it is remembered what was accepted. */
  readonly folder: string;
  readonly signal: AbortSignal;
  readonly clock?: Clock;
  readonly bounds?: Partial<TransferBounds>;
}

export type UpdateCheckResult = CheckedUpdate | RefusedUpdate;

export interface CheckedUpdate {
  readonly kind: 'checked';
  readonly accepted: AcceptedCheck;
  readonly decision: UpdateDecision;
  readonly stateWasReset: boolean;
}

export interface RefusedUpdate {
  readonly kind: 'refused';
  readonly code: LocalUpdateCode;
  readonly detail: string | null;
  readonly stateWasReset: boolean;
}

export interface AcceptedCheck {
  readonly decision: UpdateDecision;
  /** In milliseconds since 1970: nothing is installed on its word from then on. */
  readonly validUntil: number;
}
