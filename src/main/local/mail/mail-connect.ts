import { refusedBecause } from '../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../shared/contracts/connection-providers.ts';
import type { AskedValues } from '../account/browser/authorization-address.ts';
import type { BrowserGrant } from '../connections/browser/browser-round.ts';
import {
  type BroughtAccount,
  type ConnectStep,
  connectInBrowser,
  type StepOptions,
  type StepRefusal,
  type StepResult,
} from '../connections/browser/connect-in-browser.ts';
import type { ConnectionCode } from '../connections/connection-codes.ts';
import type { ConnectionLog } from '../connections/connection-log.ts';
import type { BroughtConnection } from '../connections/held-connections.ts';
import type { ProviderError } from '../connections/providers/provider-errors.ts';
import { approvedScopesOf, type Tokens } from '../connections/tokens/token-answer.ts';
import { grantedPurposes, LOCAL_MAIL_SCOPES } from './mail-channel-protocol.ts';
import { MAILBOXES, type MailRecord } from './mail-record.ts';

export interface MailConnectOptions extends StepOptions {
  /** In the order in which the provider's scopes stand in the protocol. */
  readonly asked: readonly string[];
  /** Where colleagues are asked for, the held work account in whose organisation they are. */
  readonly workAccount: WorkAccount | null;
  /** The address with which the person just signed in to Kelvora. */
  readonly loginHint: string | null;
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

export type MailConnectResult = StepResult<BroughtConnection<MailRecord>>;

/** Whose mailbox it is, by the identity token. */
export interface MailboxOwner extends WorkAccount {
  readonly accountId: string;
  readonly address: string | null;
  readonly name: string | null;
}

/** In what the providers differ. */
interface MailboxKind extends Pick<ConnectStep, 'provider' | 'door'> {
  /** What the token endpoint's errors mean; any other refuses the connect. */
  readonly errorCodes: Partial<Record<ProviderError, ConnectionCode>>;
  readonly withoutRefreshToken: ConnectionCode;
  readonly otherOrganisation: string;
  /** Or why the token is not taken. */
  ownerOf(idToken: string | null, nonce: string, nowSeconds: number): MailboxOwner | string;
  describe(
    owner: MailboxOwner,
    accessToken: string,
    grant: BrowserGrant,
  ): Promise<Pick<BroughtAccount, 'addresses' | 'names' | 'otherwise'>>;
}

export function connectMailbox(
  kind: MailboxKind,
  options: MailConnectOptions,
): Promise<MailConnectResult> {
  const { provider, errorCodes } = kind;
  const { asked, workAccount, log } = options;

  async function judge(
    tokens: Tokens,
    grant: BrowserGrant,
  ): Promise<(BroughtAccount & WorkAccount) | StepRefusal> {
    const owner = kind.ownerOf(tokens.idToken, grant.nonce, grant.nowSeconds);
    if (typeof owner === 'string') return refusedBecause('LOCAL_MAIL_CONNECT_REFUSED', owner);
    const { accountId, directoryId, hostedDomain } = owner;
    const isOther =
      workAccount !== null &&
      (directoryId !== workAccount.directoryId || hostedDomain !== workAccount.hostedDomain);
    if (isOther) return refusedBecause('LOCAL_MAIL_OTHER_ACCOUNT', kind.otherOrganisation);
    if (tokens.refreshToken === null)
      return refusedBecause(kind.withoutRefreshToken, 'no-refresh-token');

    const grantedScopes = approvedScopesOf(asked, tokens);
    if (!grantedPurposes(provider, grantedScopes).mail)
      return refusedBecause('LOCAL_MAIL_SCOPES_MISSING', 'mail-scopes-missing');
    logServicesLeftOut(log, provider, asked, grantedScopes);
    const described = await kind.describe(owner, tokens.accessToken, grant);
    return { accountId, directoryId, hostedDomain, grantedScopes, ...described };
  }

  const codeOf = (error: ProviderError) => errorCodes[error] ?? 'LOCAL_MAIL_CONNECT_REFUSED';
  return connectInBrowser(MAILBOXES, { ...kind, codeOf, judge }, options);
}

/** Colleagues are read in the organisation of a work account, and nothing else binds a connect. */
export function isBoundRightly(
  provider: ConnectionProvider,
  { asked, workAccount }: Pick<MailConnectOptions, 'asked' | 'workAccount'>,
  isWorkAccount: boolean,
): boolean {
  const { colleagues } = LOCAL_MAIL_SCOPES[provider];
  const asksColleagues = colleagues.some(scope => asked.includes(scope));
  return asksColleagues ? isWorkAccount : workAccount === null;
}

/** The person may leave out all but the mail itself. */
function logServicesLeftOut(
  log: ConnectionLog,
  provider: ConnectionProvider,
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
