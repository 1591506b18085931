import { rm } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import {
  flushFolder,
  makeFolderDurably,
  readOptional,
  removeStaleTemporaryFiles,
  unlessMissing,
  writeFileAtomic,
} from '../../../../shared/atomic-file.ts';
import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../../shared/contracts/connection-providers.ts';
import { isUsableSecret, SECRET_BYTES } from '../../../../shared/contracts/local-constants.ts';
import { recordOf } from '../../../../shared/record-of.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { bytesOf, WITHOUT_CONTROLS } from '../../../../shared/strict-read.ts';
import type { KeyStore } from '../../vault/key-store.ts';
import { deriveLocalKey, type KeyPurpose } from '../../vault/purpose-keys.ts';
import { CODES_OF, type CodeOf, type ConnectionWord } from '../connection-codes.ts';
import type { ConnectionKind } from '../connection-kind.ts';
import {
  type ConnectionFileKind,
  openConnectionEnvelope,
  sealConnectionEnvelope,
} from './connection-envelope.ts';
import type { StoredAccount } from './stored-account.ts';

/**
 * One sealed file for each provider. It orders no calls: its users run all that changes one
 * provider's file in that provider's queue. Reads and writes throw a `LocalShellError` while the
 * key store is away; nothing is changed then.
 */
export type ConnectionStore<Connection extends StoredAccount> = ReturnType<
  typeof createConnectionStore<Connection>
>;

/** Takes exactly one of the two keys, and keeps a copy of its own. */
export interface ConnectionStoreOptions {
  /** That of these files. */
  readonly key?: Uint8Array | undefined;
  /** The one from which it is derived. */
  readonly installationKey?: Uint8Array | undefined;
  readonly directory: string;
  readonly installationId: string;
  readonly keyStore: KeyStore;
  /** Runs once a file is on the disk and before anybody can see it under its name. */
  readonly beforePublish?: ((provider: ConnectionProvider) => void | Promise<void>) | undefined;
}

type StoreFailure =
  | 'key'
  /** A folder, a provider or a record out of form. */
  | 'record'
  | 'closed'
  | 'write'
  /** The disk did not give back what was written. */
  | 'verify'
  | 'remove';

/** Touches no disk until it is used. */
export function createConnectionStore<Connection extends StoredAccount>(
  { word, keyPurpose, readRecord }: Stored<Connection>,
  { directory, installationId, keyStore, beforePublish, ...keys }: ConnectionStoreOptions,
) {
  const refuse = (reason: StoreFailure): never => {
    throw new ConnectionStoreError(word, reason);
  };
  if (!isAbsolute(directory) || !WITHOUT_CONTROLS.test(directory)) refuse('record');
  const key = keyOf(keys, keyPurpose) ?? refuse('key');
  const files = recordOf(CONNECTION_PROVIDERS, provider => `${word}-${provider}.sealed`);
  const envelopes = recordOf(
    CONNECTION_PROVIDERS,
    (provider): ConnectionFileKind => ({
      format: `kelvora-${word}-connection-sealed`,
      version: 1,
      purpose: `${word}-connection-${provider}`,
      maxFileBytes: 196_608,
    }),
  );
  let open = true;

  function requireOpen() {
    if (!open) refuse('closed');
  }

  function file(provider: ConnectionProvider): string {
    return Object.hasOwn(files, provider) ? join(directory, files[provider]) : refuse('record');
  }

  async function read(provider: ConnectionProvider) {
    requireOpen();
    const bytes = await readOptional(file(provider));
    requireOpen();
    const opened = openConnectionEnvelope(
      envelopes[provider],
      keyStore,
      key,
      installationId,
      bytes,
    );
    if (opened.kind !== 'ok') return opened;
    const record = readRecord(provider, opened.record);
    return record === null ? DAMAGED : ({ kind: 'ok', record } as const);
  }

  return Object.freeze({
    file,
    /** An unreadable file stays until a connection is written over it or it is removed. */
    read,

    /** Makes the folder and sweeps what an interrupted write left there. */
    async prepare() {
      await makeFolderDurably(directory);
      await removeStaleTemporaryFiles(directory, Object.values(files));
    },

    /**
     * Resolves once the disk holds exactly this record. `takesPlace` is asked in the moment in which
     * the file would be replaced: where it says no, the write fails and the file stays as it was.
     */
    async write(given: Connection, takesPlace: () => boolean = () => true) {
      requireOpen();
      const { provider } = given;
      const target = file(provider);
      const record = readRecord(provider, given) ?? refuse('record');
      const { refreshToken } = record;
      const text = sealConnectionEnvelope(
        envelopes[provider],
        keyStore,
        key,
        installationId,
        record,
        refreshToken === null ? [] : [refreshToken],
        Date.now(),
      );
      try {
        await makeFolderDurably(directory);
        await writeFileAtomic(target, text, {
          async beforePublish() {
            await beforePublish?.(provider);
            if (!takesPlace()) refuse('write');
          },
        });
      } catch {
        refuse('write');
      }
      const kept = await read(provider);
      if (kept.kind !== 'ok' || JSON.stringify(kept.record) !== JSON.stringify(record)) {
        refuse('verify');
      }
    },

    /** Also when it is gone already. */
    async remove(provider: ConnectionProvider) {
      requireOpen();
      const target = file(provider);
      try {
        await rm(target, { force: true });
        await unlessMissing(flushFolder(directory), null);
      } catch {
        refuse('remove');
      }
    },

    /** Wipes the key, for good. */
    close() {
      open = false;
      wipe(key);
    },
  });
}

type Stored<Connection extends StoredAccount> = Pick<
  ConnectionKind<Connection, never>,
  'word' | 'keyPurpose' | 'readRecord'
>;

/** Which step failed is all that it tells. */
class ConnectionStoreError extends Error {
  readonly code: CodeOf<'STORE_FAILED'>;
  readonly reason: StoreFailure;

  constructor(word: ConnectionWord, reason: StoreFailure) {
    super(`The ${word} connection file could not be kept (${reason}).`);
    this.name = ERROR_NAMES[word];
    this.code = `${CODES_OF[word]}_STORE_FAILED`;
    this.reason = reason;
  }
}

const ERROR_NAMES = { mail: 'MailStoreError', files: 'FilesStoreError' };
const DAMAGED = Object.freeze({ kind: 'unreadable', failure: 'damaged' } as const);
const isKey = bytesOf(SECRET_BYTES);

/** A copy of its own, since whoever gave it wipes theirs. */
function keyOf(
  { key, installationKey }: Pick<ConnectionStoreOptions, 'key' | 'installationKey'>,
  purpose: KeyPurpose,
): Buffer | null {
  if ((key === undefined) === (installationKey === undefined)) return null;
  if (installationKey !== undefined) return deriveLocalKey(installationKey, purpose);
  return isKey(key) && isUsableSecret(key) ? Buffer.from(key) : null;
}
