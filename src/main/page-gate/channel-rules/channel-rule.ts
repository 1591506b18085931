import type { ChannelEvent } from '../../../platform/channels.ts';

/** A page's call that the gate has let in. */
export interface PageCall {
  readonly event: ChannelEvent;
  readonly values: readonly unknown[];
  /** False once the gate refuses the channel, and for ever after a lock. */
  readonly isStillAdmitted: () => boolean;
  /** A lock came since, even if the workspace is open again: nobody gets the answer. */
  readonly isOvertaken: () => boolean;
}

/** What stands around one channel's own handler, which `run` asks with the page's values. */
export type RequestRule = (call: PageCall, run: () => Promise<unknown>) => Promise<unknown>;
export type MessageRule = (call: PageCall, run: () => void) => void;

export interface ChannelRules {
  readonly requests: Readonly<Record<string, RequestRule>>;
  readonly messages?: Readonly<Record<string, MessageRule>>;
}
