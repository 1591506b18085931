/*
 * Creates one vault folder path and one in-memory key store, and returns helpers that share both.
 * Calling `open` again therefore stands for a later start on the same machine, and harm done to a
 * file or to the key store shows in the next `open` or `recover`.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import {
  openInstallationVault,
  type VaultOptions,
} from '../../../../src/main/local/vault/installation/open-vault.ts';
import {
  inspectInstallationVault,
  recoverWithKey,
} from '../../../../src/main/local/vault/installation/recover-vault.ts';
import {
  VAULT_FILES,
  type VaultFile,
} from '../../../../src/main/local/vault/installation/vault-files.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

export type Computer = Awaited<ReturnType<typeof computer>>;

/** One computer with its vault folder and key store. */
export async function computer() {
  const directory = join(await temporaryFolder(), 'local', 'vault');
  const keyStore = memoryKeyStore();
  return {
    directory,
    keyStore,
    path: (file: VaultFile) => join(directory, VAULT_FILES[file]),
    open: (options: Partial<VaultOptions> = {}) =>
      openInstallationVault({
        directory,
        keyStore,
        // The caller's options are spread last, so they replace these defaults, even the key
        // store.
        workspaceExists: async () => false,
        ...options,
      }),
    inspect: () => inspectInstallationVault({ directory }),
    recover: (recoveryKey: string | undefined, now?: () => number) =>
      recoverWithKey({ directory, keyStore, recoveryKey: recoveryKey ?? '', ...(now && { now }) }),
    /** Every file with its bytes, to tell that nothing was changed. */
    async content() {
      // Sorted because `readdir` promises no order, and two snapshots are compared item by item.
      const names = (await readdir(directory)).sort();
      return Promise.all(names.map(async name => [name, await readFile(join(directory, name))]));
    },
  };
}
