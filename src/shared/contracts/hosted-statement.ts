import type { Outcome } from '../coded-error.ts';
import { LOCAL_ORIGIN } from './local-constants.ts';

/** The partner service's page inside the workspace proves to the partner whose account it serves. */
export const HOSTED_STATEMENT_PROTOCOL = 'hosted-statement-v1';
export const HOSTED_STATEMENT_CHANNEL = 'kelvora-local-part:sagemoor-window:statement';
export const HOSTED_OPEN_EXTERNAL_CHANNEL = 'kelvora-local-part:sagemoor-window:open-external';
export const HOSTED_STATEMENT_PAGE_ORIGIN = LOCAL_ORIGIN;
export const HOSTED_STATEMENT_REFUSALS = Object.freeze([
  'sender-refused',
  'request-invalid',
  'audience-refused',
  'busy',
  'locked',
  'other-account',
  'sign-in-needed',
  'device-removed',
  'account-suspended',
  'account-deleted',
  'signup-incomplete',
  'switched-off',
  'offline',
  'unavailable',
  'failed',
] as const);

export interface HostedStatementRequest {
  readonly audience: string;
  /** The thumbprint of the window's own key. */
  readonly windowJkt: string;
  readonly requestId: string | null;
}

export type HostedStatementAnswer = Outcome<
  { readonly statement: string },
  (typeof HOSTED_STATEMENT_REFUSALS)[number]
>;
