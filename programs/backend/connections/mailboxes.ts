/*
 * Turns what a held connection wants of a mailbox into requests to the main side. It keeps no
 * state and adds no details of its own to what the page shows of an account.
 */
import type { MailPurpose } from '../../../src/main/local/mail/mail-channel-protocol.ts';
import type { ShellMail } from '../main-side/shell-mail.ts';
import { type ConnectionAsks, MIN_TOKEN_VALIDITY_MS } from './held-connection.ts';

const PURPOSES: readonly MailPurpose[] = Object.freeze(['mail', 'calendar']);

/** The person's mailboxes, as the main side is asked for them. */
export function mailboxAsks({ ask }: Pick<ShellMail, 'ask'>): ConnectionAsks {
  return Object.freeze<ConnectionAsks>({
    list: () => ask('list', {}),
    connect: (provider, connectId) => ask('connect', { provider, connectId, purposes: PURPOSES }),
    cancelConnect: connectId => ask('cancel-connect', { connectId }),
    // Tests the mail access alone, though connecting asks for the calendar too. The token must
    // hold for another 60 seconds.
    askForAccess: ({ provider, accountId }) =>
      ask('access-token', {
        provider,
        accountId,
        purpose: 'mail',
        minValidityMs: MIN_TOKEN_VALIDITY_MS,
      }),
    disconnect: ({ provider, accountId }, revokeAtProvider) =>
      ask('disconnect', { provider, accountId, revokeAtProvider }),
  });
}
