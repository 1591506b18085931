import type { ConnectionKind } from '../connections/connection-kind.ts';
import type { MailAsks } from './mail-channel-messages.ts';
import { grantedPurposes, LOCAL_MAIL_SCOPES } from './mail-channel-protocol.ts';
import { type MailRecord, readMailRecord } from './mail-record.ts';

/** Mailboxes as a kind of connection. */
export const MAILBOXES = Object.freeze<ConnectionKind<MailRecord, MailAsks['access-token']>>({
  word: 'mail',
  keyPurpose: 'mailConnections',
  readRecord: readMailRecord,
  // A mailbox at Microsoft stays in use where no new one could be connected.
  isServed: ({ provider, offered }) => offered || provider === 'microsoft',
  covers: (provider, scopes, ask) => grantedPurposes(provider, scopes)[ask?.purpose ?? 'mail'],
  renewableScopes: ({ provider }) => LOCAL_MAIL_SCOPES[provider].requested,
  codeOfEnd: () => 'LOCAL_MAIL_RECONNECT_REQUIRED',
});
