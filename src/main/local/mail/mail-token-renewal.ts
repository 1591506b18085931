import type { Refusal } from '../../../shared/coded-error.ts';
import type { MailProvider, MailPurpose, MailRefusalCode } from './mail-channel-protocol.ts';
import type { MailRecord } from './mail-record.ts';

/**
 * Serves short-lived access tokens out of memory and renews them. None outlives a lock: whoever
 * asked before it gets "LOCAL_MAIL_NOT_READY".
 */
export interface MailTokenKeeper {
  /** Never rejects, and waits no longer than until the deadline. */
  accessToken(ask: MailTokenAsk, deadlineAtMs: number): Promise<MailToken | MailTokenRefusal>;
  /** A connect wrote this record, and the workspace was not locked since the connect began. */
  seed(record: MailRecord, accessToken: string, expiresAtMs: number): void;
  /** A disconnect. */
  forget(provider: MailProvider): void;
  /** The workspace locked. */
  dropAccessTokens(): void;
  suspend(): void;
  resume(): void;
  isAsleep(): boolean;
  /**
   * For good. What could not be written before is queued to be written once more: close the store
   * only after the providers' queues.
   */
  stop(): void;
}

export interface MailTokenAsk {
  readonly provider: MailProvider;
  readonly accountId: string;
  readonly purpose: MailPurpose;
  readonly minValidityMs: number;
}

export interface MailToken {
  readonly ok: true;
  readonly accessToken: string;
  /** In milliseconds since 1970. */
  readonly expiresAt: number;
  readonly grantedScopes: readonly string[];
}

export type MailTokenRefusal = Refusal<MailRefusalCode>;
