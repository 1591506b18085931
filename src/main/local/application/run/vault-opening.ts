import type { InstallationVault } from '../../vault/installation/open-vault.ts';
import { LOST_KEY_CODES } from '../../vault/lost-key.ts';
import type { RecoveryStatus } from '../../vault/recovery/recovery-files.ts';
import { type ApplicationCore, codeOf } from '../application-core.ts';
import { StartStopped } from './start-stopped.ts';

/** Opens the vault, or answers null when the person is asked for the recovery key first. */
export async function openVault(core: ApplicationCore): Promise<InstallationVault | null> {
  const { factories, folders, options, store, made, log } = core;
  try {
    const vault = await factories.openVault({
      directory: folders.vault,
      keyStore: options.keyStore,
      workspaceExists: async () => workspaceExists(core),
      // A key made here would be readable before anybody has proved who they are.
      renewRecoveryKey: false,
      platform: options.platform,
    });
    made.installation = vault;
    log(`vault opened (${vault.created ? 'created' : 'existing'})`);
    return vault;
  } catch (error) {
    const code = codeOf(error);
    if (!LOST_KEY_CODES.includes(code) || !(await canBeRecovered(core))) {
      throw new StartStopped(code);
    }
    log(`vault refused (${code}): the recovery key is asked for`);
    store.set({ phase: 'recover-key', lastError: Object.freeze({ code }), busy: false });
    return null;
  }
}

/**
 * Whether a start would get past the vault with what a removal left: by the key, by its recovery, or
 * as a first run where nothing is left at all.
 */
export async function vaultCanOpen(core: ApplicationCore): Promise<boolean> {
  const { factories, folders } = core;
  if (!factories.exists(folders.local)) return true;
  try {
    const found = await factories.inspectVault({ directory: folders.vault });
    return found.keyFile === 'present' || isRecoverable(found);
  } catch {
    // What can't be read now may be whole: nobody is told to delete it for that.
    return true;
  }
}

function workspaceExists({ made, folders }: ApplicationCore): boolean {
  const found = made.engine?.engine.inspectLocalWorkspace({
    root: folders.engineRoot,
    fileStoreRoot: folders.fileStorageRoot,
  });
  // Without an answer a new key must not take the place of one that may still be needed.
  return found === undefined || found.database || found.switchPending || found.fileStore;
}

async function canBeRecovered({ factories, folders }: ApplicationCore): Promise<boolean> {
  try {
    return isRecoverable(await factories.inspectVault({ directory: folders.vault }));
  } catch {
    return false;
  }
}

function isRecoverable({ recovery }: RecoveryStatus): boolean {
  return recovery === 'unconfirmed' || recovery === 'confirmed';
}
