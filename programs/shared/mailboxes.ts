import {
  isMailAddress,
  LOCAL_MAIL_CHANNEL_CODES,
  LOCAL_MAIL_REFUSAL_CODES,
  MAIL_PROVIDER_IDS,
} from '../../src/main/local/mail/mail-channel-protocol.ts';
import {
  type Guarded,
  isBoolean,
  listOf,
  nullable,
  oneOf,
  record,
} from '../../src/shared/strict-read.ts';

export const isMailProvider = oneOf(MAIL_PROVIDER_IDS);

/** How a mailbox stands, as the workspace's page shows it; one of each provider. */
export const isMailbox = record({
  provider: isMailProvider,
  /** Null while none is connected. */
  address: nullable(isMailAddress),
  state: oneOf(['absent', 'connecting', 'connected', 'needs-reconnect', 'disconnecting']),
  /** The provider lets the workspace in. */
  isOpen: isBoolean,
  /** Why the last thing asked of it did not happen. */
  problem: nullable(oneOf([...LOCAL_MAIL_REFUSAL_CODES, ...LOCAL_MAIL_CHANNEL_CODES])),
});
export type Mailbox = Guarded<typeof isMailbox>;
export const areMailboxes = listOf(isMailbox, MAIL_PROVIDER_IDS.length);

/** What the page may ask of one; "revoke" disconnects it and has the provider forget the workspace. */
export const MAILBOX_ACTS = Object.freeze(['connect', 'cancel', 'disconnect', 'revoke'] as const);
export type MailboxAct = (typeof MAILBOX_ACTS)[number];
