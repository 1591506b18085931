import { type ReasonedRefusal, refusedBecause } from '../../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../../shared/contracts/connection-providers.ts';
import { systemClock } from '../../../../shared/timers.ts';
import { shownNameOf } from '../../account/service/plain-words.ts';
import { CODES_OF, type ConnectionCode } from '../connection-codes.ts';
import type { ConnectionKind } from '../connection-kind.ts';
import type { ConnectionLog } from '../connection-log.ts';
import type { BroughtConnection } from '../held-connections.ts';
import type { ProviderError } from '../providers/provider-errors.ts';
import type { StoredAccount } from '../stored/stored-account.ts';
import type { Tokens } from '../tokens/token-answer.ts';
import {
  type BrowserDoor,
  type BrowserGrant,
  type BrowserRoundOptions,
  browserRound,
} from './browser-round.ts';

export interface StepOptions extends Omit<BrowserRoundOptions, 'onStep'> {
  readonly log: ConnectionLog;
}

/** In what connects differ. */
export interface ConnectStep {
  readonly provider: ConnectionProvider;
  readonly door: BrowserDoor;
  /** What an error of the token endpoint means. */
  codeOf(error: ProviderError): ConnectionCode;
  /** Who let the workspace in and to what, or why it isn't taken. */
  judge(tokens: Tokens, grant: BrowserGrant): Promise<BroughtAccount | StepRefusal>;
}

/** The account that let the workspace in, as far as the provider told of it. */
export interface BroughtAccount {
  readonly accountId: string;
  readonly directoryId: string | null;
  readonly grantedScopes: readonly string[];
  /** The first that makes a valid record is the account's. */
  readonly addresses: readonly unknown[];
  /** The first that shows anything is its name. */
  readonly names: readonly unknown[];
  /** Where nothing of all this makes one. */
  readonly otherwise: StepRefusal;
}

export type StepRefusal = ReasonedRefusal<ConnectionCode>;
export type StepResult<Brought> = { readonly ok: true; readonly value: Brought } | StepRefusal;

/** Connects an account in the person's browser. It stores nothing and leaves nothing behind. */
export async function connectInBrowser<Connection extends StoredAccount>(
  { word, readRecord }: Pick<ConnectionKind<Connection, never>, 'word' | 'readRecord'>,
  { provider, door, codeOf, judge }: ConnectStep,
  { log, ...options }: StepOptions,
): Promise<StepResult<BroughtConnection<Connection>>> {
  const { clock = systemClock } = options;
  const codes = CODES_OF[word];

  async function take(grant: BrowserGrant): Promise<StepResult<BroughtConnection<Connection>>> {
    const { answer, sentAtMs } = grant;
    if (answer.kind === 'unavailable') {
      const { error, retryAfterSeconds } = answer;
      return refusedBecause(`${codes}_PROVIDER_UNAVAILABLE`, error, retryAfterSeconds);
    }
    if (answer.kind !== 'tokens') return refusedBecause(codeOf(answer.error), answer.error);
    const judged = await judge(answer, grant);
    if ('code' in judged) return judged;
    const { addresses, names, otherwise, ...account } = judged;
    const { accessToken, refreshToken, expiresInSeconds } = answer;
    const displayName = names.map(shownNameOf).find(name => name !== null) ?? null;
    const connectedAt = new Date(clock.now()).toISOString();
    // Without an address only where none of them makes a record.
    for (const address of [...addresses.filter(one => one !== null), null]) {
      const described = { provider, ...account, address, displayName, connectedAt };
      const record = readRecord(provider, { ...described, state: 'connected', refreshToken });
      const expiresAtMs = sentAtMs + expiresInSeconds * 1000;
      if (record) return { ok: true, value: { record, accessToken, expiresAtMs } };
    }
    return otherwise;
  }

  const onStep: BrowserRoundOptions['onStep'] = event => log({ event, provider });
  const result = await browserRound(door, { ...options, onStep }, take);
  if (!('failure' in result)) return result;
  const { failure, reason } = result;
  // A mailbox has one word for all that an organisation's administrator could change.
  const isOfMail = word === 'mail' && failure === 'BLOCKED_BY_ORGANISATION';
  return refusedBecause(`${codes}_${isOfMail ? 'ADMIN_APPROVAL_REQUIRED' : failure}`, reason);
}
