/*
 * Connects a OneDrive through a browser sign-in, for the person's own files or for shared ones
 * too. The grant picks the sign-in addresses and scopes first; connectInBrowser then runs the
 * round with them and passes the tokens to judge. There the id token settles who the owner is, the
 * scopes settle what was granted, and the profile only adds an address and names.
 */
import { refusedBecause } from '../../../shared/coded-error.ts';
import { fieldsOf } from '../../../shared/strict-read.ts';
import { authorizationUrl } from '../account/browser/authorization-address.ts';
import { codeForm } from '../account/browser/exchange-code.ts';
import {
  connectInBrowser,
  type StepOptions,
  type StepResult,
} from '../connections/browser/connect-in-browser.ts';
import { readMicrosoftIdToken } from '../connections/browser/microsoft-identity.ts';
import type { BroughtConnection } from '../connections/held-connections.ts';
import { workDirectoryAddresses } from '../connections/providers/provider-addresses.ts';
import type { MicrosoftSettings } from '../connections/providers/provider-settings.ts';
import type { StoredAccount } from '../connections/stored/stored-account.ts';
import { approvedScopesOf } from '../connections/tokens/token-answer.ts';
import { DRIVES, exchangeRefusal, withoutMarks } from './drives.ts';
import {
  type FilesConnectGrant,
  filesGrantsOf,
  LOCAL_FILES_SCOPES,
} from './files-channel-protocol.ts';
import { possibleScopes } from './files-record.ts';

interface OneDriveStep {
  readonly grant: FilesConnectGrant;
  /** Of the connected account, where files that others share with it are asked for. */
  readonly directoryId: string | null;
}

/** Connects the person's OneDrive. */
export async function runOneDriveConnect(
  settings: MicrosoftSettings,
  { grant, directoryId }: OneDriveStep,
  options: StepOptions,
): Promise<StepResult<BroughtConnection<StoredAccount>>> {
  const { clientId, loginOrigin, prompt, profileUrl, returnAddressHost } = settings;
  const { log } = options;
  // Shared files are asked for at the account's own directory. Where that yields no addresses, the
  // step is refused before a browser round begins.
  const addresses = grant === 'own' ? settings : workDirectoryAddresses(settings, directoryId);
  if (addresses === null) return refusedBecause('LOCAL_FILES_REQUEST_INVALID', 'personal-account');
  const { authorizeUrl, exchangeUrl } = addresses;
  const scopes = LOCAL_FILES_SCOPES.microsoft.steps[grant];

  return connectInBrowser(
    DRIVES,
    {
      provider: 'microsoft',
      codeOf: exchangeRefusal,
      door: {
        authorizeUrl,
        exchangeUrl,
        returnAddressHost,
        address: values =>
          authorizationUrl(
            { authorizeUrl, clientId, scopes },
            { ...values, prompt, language: null },
          ),
        // The exchange names the same scopes as the sign-in address, since both read the one list
        // chosen by grant.
        form: returned => codeForm(clientId, scopes, returned),
      },
      async judge(tokens, { nonce, nowSeconds, readProfile }) {
        const expected = { clientId, loginOrigin, nonce };
        // Comes before the scope check, which needs the owner's directory to tell which scopes are
        // possible.
        const owner = readMicrosoftIdToken(tokens.idToken, expected, nowSeconds);
        if (owner === null) return refusedBecause('LOCAL_FILES_FAILED', 'id-token-refused');
        // Counts as a missing scope because offline_access is what brings a refresh token, and
        // without one the connection could not be renewed.
        if (tokens.refreshToken === null)
          return refusedBecause('LOCAL_FILES_SCOPES_MISSING', 'no-refresh-token');
        const grantedScopes = possibleScopes(owner.directoryId, approvedScopesOf(scopes, tokens));
        // The grant asked for must itself be there: if shared was asked and only Files.ReadWrite
        // came back, the result is own alone and the step is refused.
        if (!filesGrantsOf('microsoft', grantedScopes).includes(grant))
          return refusedBecause('LOCAL_FILES_SCOPES_MISSING', 'files-scopes-missing');

        const answer = await readProfile(profileUrl, tokens.accessToken);
        const profile = fieldsOf(answer);
        // An unusable profile is logged but does not end the step, as the id token still offers an
        // address and a name.
        if (profile !== answer)
          log({ event: 'connect-returned', provider: 'microsoft', code: 'profile-refused' });
        return {
          accountId: owner.accountId,
          directoryId: owner.directoryId,
          grantedScopes,
          addresses: [profile.mail, profile.userPrincipalName, owner.suggestedAddress],
          names: [profile.displayName, owner.name].map(withoutMarks),
          otherwise: refusedBecause('LOCAL_FILES_FAILED', 'answer-refused'),
        };
      },
    },
    options,
  );
}
