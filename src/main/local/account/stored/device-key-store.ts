import { AtomicTargetExistsError } from '../../../../shared/atomic-file.ts';
import { serialQueue } from '../../../../shared/queues.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { type KeyStore, requireProtectedKeyStore } from '../../vault/key-store.ts';
import type { SealedFailure } from '../../vault/sealed-line.ts';
import { type AccountFiles, storedSecret } from './account-files.ts';
import { type DeviceKey, keyFromDer, newDeviceKeyDer } from './device-key.ts';

export type DeviceKeyStore = ReturnType<typeof osSealedDeviceKeyStore>;

type UnusableKeyReason = SealedFailure | 'wrong-key-type';

export interface LoadedDeviceKey {
  readonly key: DeviceKey;
  readonly created: boolean;
  /** Why an earlier key had to go. */
  readonly replacedBecause: UnusableKeyReason | null;
}

/** Keeps the computer's one key; both calls throw while the key store or the disk refuses. */
export function osSealedDeviceKeyStore(files: AccountFiles, keyStore: KeyStore) {
  const queue = serialQueue();

  async function load() {
    // Also where there is no key yet: the next step would make one that nobody could keep.
    requireProtectedKeyStore(keyStore);
    return storedSecret(files, 'device-key', keyFromDer, 'wrong-key-type');
  }

  async function create(noReplace: boolean): Promise<DeviceKey> {
    const der = newDeviceKeyDer();
    try {
      const key = keyFromDer(der);
      if (key === null) throw new Error('A freshly made device key is not an EC P-256 key.');
      await files.write('device-key', der, { noReplace });
      return key;
    } finally {
      wipe(der);
    }
  }

  async function loadOrCreate(): Promise<LoadedDeviceKey> {
    const stored = await load();
    if (stored.state === 'ok') return { key: stored.value, created: false, replacedBecause: null };
    if (stored.state === 'unusable') {
      return { key: await create(false), created: true, replacedBecause: stored.reason };
    }
    try {
      return { key: await create(true), created: true, replacedBecause: null };
    } catch (error) {
      // Another run of the same profile may have made the key just now.
      const now = error instanceof AtomicTargetExistsError ? await load() : stored;
      if (now.state !== 'ok') throw error;
      return { key: now.value, created: false, replacedBecause: null };
    }
  }

  return Object.freeze({
    load: () => queue.run(load),
    /** The stored key, or a new one where there is none that can be used. */
    loadOrCreate: () => queue.run(loadOrCreate),
    remove: () => queue.run(() => files.remove('device-key')),
  });
}
