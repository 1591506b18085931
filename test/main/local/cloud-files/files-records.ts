/*
 * Builds the valid stored account that the tests of cloud files start from, so that a test names
 * just the fields that matter to it.
 */
import { LOCAL_FILES_SCOPES } from '../../../../src/main/local/cloud-files/files-channel-protocol.ts';
import type { StoredAccount } from '../../../../src/main/local/connections/stored/stored-account.ts';
import type { ConnectionProvider } from '../../../../src/shared/contracts/connection-providers.ts';

/** A connected drive of a work account, which lets the workspace at all that it can. */
export function filesRecord(
  provider: ConnectionProvider = 'microsoft',
  changes: Partial<StoredAccount> = {},
): StoredAccount {
  // Google has no directory, hence the null. The changes are spread last, so a given field wins
  // even when it is null, as with { refreshToken: null }.
  const isMicrosoft = provider === 'microsoft';
  return {
    provider,
    accountId: isMicrosoft ? '5f0c2a1e-0000-4000-8000-00000000a001' : '104857600104857600',
    directoryId: isMicrosoft ? '5f0c2a1e-0000-4000-8000-00000000d001' : null,
    address: 'noa@example.com',
    displayName: 'Noa Bar',
    grantedScopes: LOCAL_FILES_SCOPES[provider].requested,
    connectedAt: '2026-01-01T00:00:00.000Z',
    state: 'connected',
    refreshToken: `refresh-token-of-${provider}`,
    ...changes,
  };
}
