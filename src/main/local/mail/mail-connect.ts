import { type ReasonedRefusal, refusedBecause } from '../../../shared/coded-error.ts';
import { systemClock } from '../../../shared/timers.ts';
import { broughtConnection } from '../connections/browser/brought-connection.ts';
import {
  type AskedValues,
  type BrowserDoor,
  type BrowserGrant,
  type BrowserRoundOptions,
  browserRound,
  type RoundFailure,
} from '../connections/browser/browser-round.ts';
import type { BroughtConnection } from '../connections/held-connections.ts';
import type { ProviderError } from '../connections/providers/provider-errors.ts';
import { approvedScopesOf } from '../connections/tokens/token-answer.ts';
import {
  grantedPurposes,
  LOCAL_MAIL_SCOPES,
  type MailProvider,
  type MailRefusalCode,
} from './mail-channel-protocol.ts';
import type { MailLog } from './mail-log.ts';
import { type MailRecord, readMailRecord } from './mail-record.ts';

export interface MailConnectOptions extends Omit<BrowserRoundOptions, 'onStep'> {
  /** In the order in which the provider's scopes stand in the protocol. */
  readonly asked: readonly string[];
  /** Where colleagues are asked for, the held work account in whose organisation they are. */
  readonly workAccount: WorkAccount | null;
  /** The address with which the person just signed in to Kelvora. */
  readonly loginHint: string | null;
  readonly log: MailLog;
}

/** What an authorization address asks. */
export interface MailboxAsked extends AskedValues {
  readonly asked: readonly string[];
  readonly loginHint: string | null;
}

/** A Microsoft account's directory, or a Google account's domain. */
export interface WorkAccount {
  readonly directoryId: string | null;
  readonly hostedDomain: string | null;
}

export type MailConnectResult =
  { readonly ok: true; readonly value: BroughtConnection<MailRecord> } | MailConnectRefusal;

export type MailConnectRefusal = ReasonedRefusal<MailRefusalCode>;

/** Whose mailbox it is, by the identity token. */
export interface MailboxOwner extends WorkAccount {
  readonly accountId: string;
  readonly address: string | null;
  readonly name: string | null;
}

/** In what the providers differ. */
export interface MailboxKind {
  readonly provider: MailProvider;
  readonly door: BrowserDoor;
  /** What the token endpoint's errors mean; any other refuses the connect. */
  readonly errorCodes: Partial<Record<ProviderError, MailRefusalCode>>;
  readonly withoutRefreshToken: MailRefusalCode;
  readonly otherOrganisation: string;
  /** Or why the token is not taken. */
  ownerOf(idToken: string | null, nonce: string, nowSeconds: number): MailboxOwner | string;
  describe(owner: MailboxOwner, accessToken: string, grant: BrowserGrant): Promise<Description>;
}

/** The first address that makes a valid record is the mailbox's, the first name that shows its name. */
export interface Description {
  readonly addresses: readonly unknown[];
  readonly names: readonly unknown[];
  readonly otherwise: MailConnectRefusal;
}

/** Connects a mailbox in the person's browser. It stores nothing and leaves nothing behind. */
export async function connectMailbox(
  kind: MailboxKind,
  options: MailConnectOptions,
): Promise<MailConnectResult> {
  const { provider, errorCodes } = kind;
  const { asked, workAccount, log, clock = systemClock } = options;

  async function judge(grant: BrowserGrant): Promise<MailConnectResult> {
    const { answer, nonce, nowSeconds, sentAtMs } = grant;
    if (answer.kind === 'unavailable')
      return refusedBecause(
        'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
        answer.error,
        answer.retryAfterSeconds,
      );
    if (answer.kind !== 'tokens')
      return refusedBecause(errorCodes[answer.error] ?? 'LOCAL_MAIL_CONNECT_REFUSED', answer.error);

    const owner = kind.ownerOf(answer.idToken, nonce, nowSeconds);
    if (typeof owner === 'string') return refusedBecause('LOCAL_MAIL_CONNECT_REFUSED', owner);
    const { accountId, directoryId, hostedDomain } = owner;
    const isOther =
      workAccount !== null &&
      (directoryId !== workAccount.directoryId || hostedDomain !== workAccount.hostedDomain);
    if (isOther) return refusedBecause('LOCAL_MAIL_OTHER_ACCOUNT', kind.otherOrganisation);
    if (answer.refreshToken === null)
      return refusedBecause(kind.withoutRefreshToken, 'no-refresh-token');

    const grantedScopes = approvedScopesOf(asked, answer);
    if (!grantedPurposes(provider, grantedScopes).mail)
      return refusedBecause('LOCAL_MAIL_SCOPES_MISSING', 'mail-scopes-missing');
    logServicesLeftOut(log, provider, asked, grantedScopes);

    const { addresses, names, otherwise } = await kind.describe(owner, answer.accessToken, grant);
    const account = { provider, accountId, directoryId, hostedDomain, grantedScopes };
    const value = broughtConnection(readMailRecord, { ...account, addresses, names }, answer, {
      sentAtMs,
      nowMs: clock.now(),
    });
    return value ? { ok: true, value } : otherwise;
  }

  const onStep: BrowserRoundOptions['onStep'] = event => log({ event, provider });
  const result = await browserRound(kind.door, { ...options, onStep }, judge);
  return 'failure' in result ? refusalOfRound(result) : result;
}

/** Colleagues are read in the organisation of a work account, and nothing else binds a connect. */
export function isBoundRightly(
  provider: MailProvider,
  { asked, workAccount }: Pick<MailConnectOptions, 'asked' | 'workAccount'>,
  isWorkAccount: boolean,
): boolean {
  return asksColleagues(provider, asked) ? isWorkAccount : workAccount === null;
}

function asksColleagues(provider: MailProvider, asked: readonly string[]): boolean {
  return LOCAL_MAIL_SCOPES[provider].colleagues.some(scope => asked.includes(scope));
}

/** The person may leave out all but the mail itself. */
function logServicesLeftOut(
  log: MailLog,
  provider: MailProvider,
  asked: readonly string[],
  grantedScopes: readonly string[],
): void {
  const wanted = grantedPurposes(provider, asked);
  const granted = grantedPurposes(provider, grantedScopes);
  for (const purpose of ['calendar', 'contacts', 'colleagues'] as const) {
    if (wanted[purpose] && !granted[purpose])
      log({ event: 'connect-returned', provider, code: `${purpose}-not-granted` });
  }
}

function refusalOfRound({ failure, reason }: RoundFailure): MailConnectRefusal {
  // A mailbox has one word for all that an organisation's administrator could change.
  const word = failure === 'BLOCKED_BY_ORGANISATION' ? 'ADMIN_APPROVAL_REQUIRED' : failure;
  return refusedBecause(`LOCAL_MAIL_${word}`, reason);
}
