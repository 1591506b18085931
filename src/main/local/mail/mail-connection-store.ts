import {
  type ConnectionStore,
  type ConnectionStoreOptions,
  connectionStoreError,
  createConnectionStore,
} from '../connections/stored/connection-store.ts';
import { type MailRecord, readMailRecord } from './mail-record.ts';

export type MailConnectionStore = ConnectionStore<MailRecord>;

/** Takes exactly one of the two keys; the store keeps a copy of its own. */
export interface MailConnectionStoreOptions extends ConnectionStoreOptions {
  readonly mailKey?: Uint8Array | undefined;
  readonly installationKey?: Uint8Array | undefined;
}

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
  word: 'mail' as const,
  keyPurpose: 'mailConnections' as const,
  readRecord: readMailRecord,
  StoreError: MailStoreError,
});
