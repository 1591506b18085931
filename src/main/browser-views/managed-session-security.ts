import type { Page } from '../../platform/pages.ts';

/** What pages from outside may ask of the computer, and how their servers are judged. */
export interface ManagedSessionSecurity {
  /** Before a partition has a page; whoever comes later is only added to its listeners. */
  installManagedSessionSecurity(
    partition: string,
    listener?: (decision: PermissionDecision) => void,
  ): { readonly success: true } | { readonly success: false; readonly error: string };
}

/** One for every answered request. */
export interface PermissionDecision {
  readonly page: Page;
  readonly permission: string;
  readonly granted: boolean;
  readonly status: 'allowed' | 'denied';
  readonly action: 'allowed' | 'blocked';
  readonly eventType: 'permission-allowed' | 'permission-denied';
  readonly signal: 'permission';
  readonly reason: string;
  /** Who asked, as well as it can be told. */
  readonly url: string | null;
}
