/*
 * Connects a mailbox at Microsoft by giving the shared connectMailbox the steps that are
 * particular to this provider. The addresses are settled and the binding is checked first, so a
 * request bound wrongly is refused before connectMailbox is called. The door carries the browser
 * address and the code exchange, ownerOf reads the owner from the id token, and describe draws
 * names and addresses from the profile.
 */
import { refusedBecause } from '../../../shared/coded-error.ts';
import { fieldsOf } from '../../../shared/strict-read.ts';
import { authorizationUrl } from '../account/browser/authorization-address.ts';
import { codeForm } from '../account/browser/exchange-code.ts';
import { readMicrosoftIdToken } from '../connections/browser/microsoft-identity.ts';
import { workDirectoryAddresses } from '../connections/providers/provider-addresses.ts';
import type { MicrosoftSettings } from '../connections/providers/provider-settings.ts';
import { loginHintOf } from './mail-after-sign-in.ts';
import {
  connectMailbox,
  isBoundRightly,
  type MailboxAsked,
  type MailConnectOptions,
  type MailConnectResult,
} from './mail-connect.ts';

/** Connects an Outlook mailbox. */
export async function runMicrosoftConnect(
  settings: MicrosoftSettings,
  options: MailConnectOptions,
): Promise<MailConnectResult> {
  const { clientId, loginOrigin, profileUrl, returnAddressHost } = settings;
  const { asked, loginHint } = options;
  const atWork = workDirectoryAddresses(settings, options.workAccount?.directoryId ?? null);
  if (!isBoundRightly('microsoft', options, atWork !== null))
    return refusedBecause('LOCAL_MAIL_REQUEST_INVALID', 'not-a-work-account');
  // Both addresses come from one source, the work directory or the usual settings, so sign-in and
  // exchange are not split between them.
  const { authorizeUrl, exchangeUrl } = atWork ?? settings;

  return connectMailbox(
    {
      provider: 'microsoft',
      door: {
        authorizeUrl,
        exchangeUrl,
        returnAddressHost,
        address: values =>
          microsoftAuthorizationAddress(settings, { ...values, asked, loginHint }, authorizeUrl),
        // Takes the same asked scopes as the browser address above.
        form: returned => codeForm(clientId, asked, returned),
      },
      errorCodes: { consent_required: 'LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED' },
      withoutRefreshToken: 'LOCAL_MAIL_SCOPES_MISSING',
      otherOrganisation: 'other-directory',

      ownerOf(idToken, nonce, nowSeconds) {
        const expected = { clientId, loginOrigin, nonce };
        const identity = readMicrosoftIdToken(idToken, expected, nowSeconds);
        if (identity === null) return 'id-token-refused';
        const { suggestedAddress: address, ...owner } = identity;
        // The domain must be null: readMailRecord refuses a Microsoft record that has one.
        return { ...owner, hostedDomain: null, address };
      },

      async describe({ address, name }, accessToken, { readProfile }) {
        const read = await readProfile(profileUrl, accessToken);
        const profile = fieldsOf(read);
        // The profile's values stand before those of the id token. The refusal keeps an
        // unavailable profile apart from one that was read but did not serve.
        return {
          addresses: [profile.mail, profile.userPrincipalName, address],
          names: [profile.displayName, name],
          otherwise: refusedBecause(
            read === 'unavailable'
              ? 'LOCAL_MAIL_PROVIDER_UNAVAILABLE'
              : 'LOCAL_MAIL_CONNECT_REFUSED',
            'profile-refused',
          ),
        };
      },
    },
    options,
  );
}

/**
 * Without a third argument the usual address of the settings is taken; runMicrosoftConnect passes
 * the one it settled on.
 */
export function microsoftAuthorizationAddress(
  { authorizeUrl: usual, clientId, prompt }: MicrosoftSettings,
  { asked, loginHint, ...values }: MailboxAsked,
  authorizeUrl = usual,
): string {
  const hint = loginHintOf(loginHint);
  const page = { authorizeUrl, clientId, scopes: asked };
  // Who is named need not choose.
  const who = hint === null ? { prompt } : { prompt: null, loginHint: hint };
  return authorizationUrl(page, { ...values, ...who, language: null });
}
