import { wipe } from '../../../../shared/secret-bytes.ts';
import { type AccountFiles, storedSecret } from './account-files.ts';
import { type AccountRecord, decodeAccountRecord, encodeAccountRecord } from './sign-in-record.ts';

export type AccountRecordStore = ReturnType<typeof sealedAccountRecordStore>;

/** All three throw when the key store or the disk refuses; an earlier record then still stands. */
export function sealedAccountRecordStore(files: AccountFiles) {
  return Object.freeze({
    load: () => storedSecret(files, 'account-record', decodeAccountRecord, 'malformed'),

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
