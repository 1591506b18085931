import { recordOf } from '../../../shared/record-of.ts';
import {
  type ConnectionStore,
  type ConnectionStoreOptions,
  connectionStoreError,
  createConnectionStore,
} from '../connections/stored/connection-store.ts';
import { MAIL_PROVIDER_IDS } from './mail-channel-protocol.ts';
import { type MailRecord, readMailRecord } from './mail-record.ts';

export type MailConnectionStore = ConnectionStore<MailRecord>;

/** Takes exactly one of the two keys; the store keeps a copy of its own. */
export interface MailConnectionStoreOptions extends ConnectionStoreOptions {
  readonly mailKey?: Uint8Array | undefined;
  readonly installationKey?: Uint8Array | undefined;
}

const MAIL_CONNECTION_FILES = Object.freeze({
  microsoft: 'mail-microsoft.sealed',
  google: 'mail-google.sealed',
});

export class MailStoreError extends connectionStoreError(
  'MailStoreError',
  'LOCAL_MAIL_STORE_FAILED',
  'mail',
) {}

/** Keeps the computer's mailboxes, one of each provider; touches no disk until it is used. */
export function createMailConnectionStore({
  mailKey,
  installationKey,
  ...options
}: MailConnectionStoreOptions): MailConnectionStore {
  const keys = { own: mailKey, installation: installationKey };
  return createConnectionStore(MAILBOXES, keys, options);
}

const MAILBOXES = Object.freeze({
  files: MAIL_CONNECTION_FILES,
  envelopes: recordOf(MAIL_PROVIDER_IDS, provider => ({
    format: 'kelvora-mail-connection-sealed',
    version: 1,
    purpose: `mail-connection-${provider}`,
    maxFileBytes: 196_608,
  })),
  keyPurpose: 'mailConnections' as const,
  readRecord: readMailRecord,
  StoreError: MailStoreError,
});
