import type { InstallationVault } from '../../vault/installation/installation-vault.ts';
import { type ApplicationCore, codeOf } from '../application-core.ts';
import { StartStopped } from './start-stopped.ts';

/** After these refusals the recovery key may bring the installation key back. */
const RECOVERABLE_KEY_CODES: readonly string[] = Object.freeze([
  'LOCAL_KEY_UNOPENABLE',
  'LOCAL_KEY_DAMAGED',
  'LOCAL_KEY_MISMATCH',
  'LOCAL_KEY_MISSING',
]);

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
    if (!RECOVERABLE_KEY_CODES.includes(code) || !(await canBeRecovered(core))) {
      throw new StartStopped(code);
    }
    log(`vault refused (${code}): the recovery key is asked for`);
    store.set({ phase: 'recover-key', lastError: Object.freeze({ code }), busy: false });
    return null;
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
    const { recovery } = await factories.inspectVault({ directory: folders.vault });
    return recovery === 'unconfirmed' || recovery === 'confirmed';
  } catch {
    return false;
  }
}
