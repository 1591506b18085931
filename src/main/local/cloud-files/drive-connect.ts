import { type ReasonedRefusal, refusedBecause } from '../../../shared/coded-error.ts';
import { systemClock } from '../../../shared/timers.ts';
import {
  type BroughtAccount,
  broughtConnection,
} from '../connections/browser/brought-connection.ts';
import {
  type BrowserDoor,
  type BrowserGrant,
  type BrowserRoundOptions,
  browserRound,
} from '../connections/browser/browser-round.ts';
import type { BroughtConnection } from '../connections/held-connections.ts';
import type { ProviderError } from '../connections/providers/provider-errors.ts';
import type { Tokens } from '../connections/tokens/token-answer.ts';
import type { FilesProvider, FilesRefusalCode } from './files-channel-protocol.ts';
import type { FilesLog } from './files-log.ts';
import { type FilesRecord, readFilesRecord } from './files-record.ts';

export interface DriveConnectOptions extends Omit<BrowserRoundOptions, 'onStep'> {
  readonly log: FilesLog;
}

export type DriveConnectResult =
  { readonly ok: true; readonly value: BroughtConnection<FilesRecord> } | DriveConnectRefusal;
export type DriveConnectRefusal = ReasonedRefusal<FilesRefusalCode>;

/** In what the providers differ. */
export interface DriveKind {
  readonly provider: FilesProvider;
  readonly door: BrowserDoor;
  /** Whose drive it is and what of it was granted, or why it isn't taken. */
  judge(tokens: Tokens, grant: BrowserGrant): Promise<DriveAccount | DriveConnectRefusal>;
}

export interface DriveAccount extends Omit<BroughtAccount, 'provider'> {
  /** The log's word for an account that makes no valid record. */
  readonly otherwise: string;
}

/** Connects a drive in the person's browser. It stores nothing and leaves nothing behind. */
export async function connectDrive(
  { provider, door, judge }: DriveKind,
  { log, ...options }: DriveConnectOptions,
): Promise<DriveConnectResult> {
  const { clock = systemClock } = options;

  async function take(grant: BrowserGrant): Promise<DriveConnectResult> {
    const { answer, sentAtMs } = grant;
    if (answer.kind === 'unavailable') {
      const { error, retryAfterSeconds } = answer;
      return refusedBecause('LOCAL_FILES_PROVIDER_UNAVAILABLE', error, retryAfterSeconds);
    }
    if (answer.kind !== 'tokens') {
      const code = ORGANISATION_REFUSALS[answer.error] ?? 'LOCAL_FILES_FAILED';
      return refusedBecause(code, answer.error);
    }
    const judged = await judge(answer, grant);
    if ('code' in judged) return judged;
    const { otherwise, ...account } = judged;
    const described = {
      provider,
      ...account,
      // A drive may be connected without an address to show, but only where none is known.
      addresses: [...account.addresses.filter(address => address !== null), null],
      names: account.names.map(withoutMarks),
    };
    const value = broughtConnection(readFilesRecord, described, answer, {
      sentAtMs,
      nowMs: clock.now(),
    });
    return value ? { ok: true, value } : refusedBecause('LOCAL_FILES_FAILED', otherwise);
  }

  const onStep: BrowserRoundOptions['onStep'] = event => log({ event, provider });
  const result = await browserRound(door, { ...options, onStep }, take);
  return 'failure' in result
    ? refusedBecause(`LOCAL_FILES_${result.failure}`, result.reason)
    : result;
}

/** Names in Hebrew and Arabic often hold marks of direction, which no drive's record takes. */
function withoutMarks(name: unknown): unknown {
  return typeof name === 'string' ? name.replace(/[\u061c\u200e\u200f]/g, '') : name;
}

/** The person's organisation has to let the workspace in first. */
export const ORGANISATION_REFUSALS: Partial<Record<ProviderError, FilesRefusalCode>> =
  Object.freeze({
    consent_required: 'LOCAL_FILES_ADMIN_APPROVAL_REQUIRED',
    admin_policy_enforced: 'LOCAL_FILES_BLOCKED_BY_ORGANISATION',
  });
