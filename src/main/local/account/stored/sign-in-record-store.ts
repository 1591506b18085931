import { wipe } from '../../../../shared/secret-bytes.ts';
import type { SealedFailure } from '../../vault/sealed-line.ts';
import type { AccountFiles } from './account-files.ts';
import { type AccountRecord, decodeAccountRecord, encodeAccountRecord } from './sign-in-record.ts';

export type AccountRecordStore = ReturnType<typeof sealedAccountRecordStore>;

type StoredAccountRecord =
  | { readonly state: 'ok'; readonly record: AccountRecord }
  | { readonly state: 'absent' }
  | {
      readonly state: 'unusable';
      readonly reason: SealedFailure | 'malformed';
    };

/** All three throw when the key store or the disk refuses; an earlier record then still stands. */
export function sealedAccountRecordStore(files: AccountFiles) {
  return Object.freeze({
    async load(): Promise<StoredAccountRecord> {
      const read = await files.read('account-record');
      if (!read.ok) {
        return read.failure === 'absent'
          ? { state: 'absent' }
          : { state: 'unusable', reason: read.failure };
      }
      const record = decodeAccountRecord(read.value);
      wipe(read.value);
      return record === null ? { state: 'unusable', reason: 'malformed' } : { state: 'ok', record };
    },

    async save(record: AccountRecord) {
      const bytes = encodeAccountRecord(record);
      try {
        await files.write('account-record', bytes, { markers: [record.renewalHandle] });
      } finally {
        wipe(bytes);
      }
    },

    remove: () => files.remove('account-record'),
  });
}
