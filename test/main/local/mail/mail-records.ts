/*
 * Builds the record of a connected mailbox that the mail tests start from, with the given changes
 * spread last so that they win over the defaults.
 */
import { LOCAL_MAIL_SCOPES } from '../../../../src/main/local/mail/mail-channel-protocol.ts';
import type { MailRecord } from '../../../../src/main/local/mail/mail-record.ts';
import type { ConnectionProvider } from '../../../../src/shared/contracts/connection-providers.ts';

/** A connected mailbox of a work account. */
export function mailRecord(
  provider: ConnectionProvider = 'microsoft',
  changes: Partial<MailRecord> = {},
): MailRecord {
  // Either directoryId or hostedDomain is null, depending on the provider.
  const isMicrosoft = provider === 'microsoft';
  // Scopes requested after the seventh stay ungranted, which lets a test ask for a purpose this
  // grant does not cover.
  return {
    provider,
    accountId: isMicrosoft ? '5f0c2a1e-0000-4000-8000-00000000a001' : '104857600104857600',
    directoryId: isMicrosoft ? '5f0c2a1e-0000-4000-8000-00000000d001' : null,
    hostedDomain: isMicrosoft ? null : 'example.com',
    address: 'noa@example.com',
    displayName: 'Noa Bar',
    grantedScopes: LOCAL_MAIL_SCOPES[provider].requested.slice(0, 7),
    connectedAt: '2026-01-01T00:00:00.000Z',
    state: 'connected',
    refreshToken: `refresh-token-of-${provider}`,
    ...changes,
  };
}
