import {
  type ConnectionStore,
  type ConnectionStoreOptions,
  connectionStoreError,
  createConnectionStore,
} from '../connections/stored/connection-store.ts';
import { type FilesRecord, readFilesRecord } from './files-record.ts';

export type FilesConnectionStore = ConnectionStore<FilesRecord>;

/** Takes exactly one of the two keys; the store keeps a copy of its own. */
export interface FilesConnectionStoreOptions extends ConnectionStoreOptions {
  readonly filesKey?: Uint8Array | undefined;
  readonly installationKey?: Uint8Array | undefined;
}

class FilesStoreError extends connectionStoreError(
  'FilesStoreError',
  'LOCAL_FILES_STORE_FAILED',
  'files',
) {}

/** Keeps the computer's drives, one of each provider; touches no disk until it is used. */
export function createFilesConnectionStore({
  filesKey,
  installationKey,
  ...options
}: FilesConnectionStoreOptions): FilesConnectionStore {
  const keys = { own: filesKey, installation: installationKey };
  return createConnectionStore(DRIVES, keys, options);
}

const DRIVES = Object.freeze({
  word: 'files' as const,
  keyPurpose: 'fileConnections' as const,
  readRecord: readFilesRecord,
  StoreError: FilesStoreError,
});
