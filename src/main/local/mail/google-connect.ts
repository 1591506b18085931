/*
 * Supplies Google's side of a mailbox connect and leaves the browser round and the judging of
 * tokens to connectMailbox. On the way out, the asked scopes, login hint and hosted domain become
 * the query of the authorization address. On the way back, the claims of the id token become the
 * mailbox's owner, or a word that says why the token is refused. The hosted domain travels both
 * ways, as `hd` in the address and as a claim that connectMailbox compares with the work account.
 */
import { refusedBecause } from '../../../shared/coded-error.ts';
import { oneOf, stringOf } from '../../../shared/strict-read.ts';
import { type ExpectedToken, ownClaimsOf } from '../account/browser/id-token.ts';
import { googleDoor } from '../connections/browser/google-door.ts';
import { MAX_ID_TOKEN_CHARS } from '../connections/tokens/token-answer.ts';
import { loginHintOf } from './mail-after-sign-in.ts';
import { isAccountId } from './mail-channel-protocol.ts';
import {
  connectMailbox,
  isBoundRightly,
  type MailboxAsked,
  type MailboxOwner,
  type MailConnectOptions,
  type MailConnectResult,
} from './mail-connect.ts';
import { GOOGLE_ISSUER, type GoogleMailSettings } from './mail-provider-settings.ts';
import { hostedDomainOf } from './mail-record.ts';

/** Connects a Gmail mailbox. */
export async function runGoogleConnect(
  settings: GoogleMailSettings,
  options: MailConnectOptions,
): Promise<MailConnectResult> {
  const { clientId, issuer } = settings;
  const { asked, loginHint } = options;
  const hostedDomain = options.workAccount?.hostedDomain ?? null;
  // With the directory scope asked, a work account with a hosted domain is needed; without it, no
  // work account may be given. Either mismatch ends here, before any browser round.
  if (!isBoundRightly('google', options, hostedDomain !== null))
    return refusedBecause('LOCAL_MAIL_REQUEST_INVALID', 'not-a-work-account');
  // Google also names itself without the scheme.
  const issuers = issuer === GOOGLE_ISSUER ? [issuer, new URL(issuer).host] : [issuer];

  return connectMailbox(
    {
      provider: 'google',
      door: {
        ...googleDoor(settings),
        address: values =>
          googleAuthorizationAddress(settings, { ...values, asked, loginHint, hostedDomain }),
      },
      errorCodes: {
        admin_policy_enforced: 'LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED',
        invalid_request: 'LOCAL_MAIL_NOT_READY',
        invalid_client: 'LOCAL_MAIL_NOT_READY',
      },
      withoutRefreshToken: 'LOCAL_MAIL_CONNECT_REFUSED',
      otherOrganisation: 'other-domain',
      // A returned string is a refusal, which connectMailbox passes on as the reason of
      // LOCAL_MAIL_CONNECT_REFUSED. As an owner without an address is refused too, `describe`
      // below gets one that has an address.
      ownerOf(idToken, nonce, nowSeconds) {
        const owner = readGoogleIdToken(idToken, { clientId, nonce, issuers }, nowSeconds);
        if (owner === null) return 'id-token-refused';
        return owner.address === null ? 'email-not-verified' : owner;
      },
      describe: async ({ address, name }) => ({
        addresses: [address],
        names: [name],
        otherwise: refusedBecause('LOCAL_MAIL_CONNECT_REFUSED', 'answer-refused'),
      }),
    },
    options,
  );
}

export function googleAuthorizationAddress(
  { authorizeUrl, clientId, prompt }: GoogleMailSettings,
  { redirectUri, state, nonce, codeChallenge, ...values }: GoogleAsked,
): string {
  const loginHint = loginHintOf(values.loginHint);
  // A null or empty domain or hint spreads to nothing, whereas null given directly would be sent
  // as the text "null". A hint such as ann@localhost has no dot in its domain, so loginHintOf
  // makes it null and login_hint is left out.
  const query = new URLSearchParams({
    client_id: clientId,
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: values.asked.join(' '),
    code_challenge: codeChallenge,
    code_challenge_method: 'S256',
    state,
    nonce,
    prompt,
    ...(values.hostedDomain && { hd: values.hostedDomain }),
    ...(loginHint && { login_hint: loginHint }),
  });
  // Joined with a bare question mark, so authorizeUrl must not carry a query of its own.
  return `${authorizeUrl}?${query}`;
}

interface GoogleAsked extends MailboxAsked {
  readonly hostedDomain?: string | null;
}

/** The address is null where Google doesn't vouch for it. */
export function readGoogleIdToken(
  idToken: unknown,
  { issuers, ...expected }: ExpectedToken & { readonly issuers: readonly string[] },
  nowSeconds: number,
): MailboxOwner | null {
  const claims = ownClaimsOf(idToken, expected, nowSeconds, MAX_ID_TOKEN_CHARS);
  if (claims === null) return null;
  const { sub, iss, email, email_verified: isVerified, name, hd } = claims;
  if (!oneOf(issuers)(iss) || !isAccountId('google', sub)) return null;
  // Compared by value, since the text 'false' would pass a mere test for truth.
  const hasAddress = (isVerified === true || isVerified === 'true') && typeof email === 'string';
  return Object.freeze({
    accountId: sub,
    directoryId: null,
    hostedDomain: hostedDomainOf(hd),
    address: hasAddress ? email : null,
    name: stringOf(name),
  });
}
