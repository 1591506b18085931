import { makeFolderDurably } from '../../../../shared/atomic-file.ts';
import { codeOf } from '../../../../shared/coded-error.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { type KeyStore, requireProtectedKeyStore } from '../key-store.ts';
import { firstBinding } from './first-binding.ts';
import { type Installation, openInstallationKey } from './installation-key.ts';
import { openCertificate } from './vault-certificate.ts';
import { installationRecordText, vaultFolder } from './vault-files.ts';
import type { VaultEvent, VaultOpening } from './vault-opening.ts';
import { type VaultRecovery, vaultRecovery } from './vault-recovery.ts';

export interface VaultOptions {
  readonly directory: string;
  readonly keyStore: KeyStore;
  /** Asked before a new installation is made: its key could not open an existing workspace. */
  readonly workspaceExists: () => Promise<boolean>;
  /**
   * False leaves an adopted installation's unconfirmed recovery key alone, for a start that may
   * not show one before the person has unlocked; `createRecoveryKey` makes it then.
   */
  readonly renewRecoveryKey?: boolean | undefined;
  readonly now?: (() => number) | undefined;
  readonly platform?: NodeJS.Platform | undefined;
}

/** An open installation: holds its key for the rest of the run. */
export type InstallationVault = Awaited<ReturnType<typeof openInstallationVault>>;

/**
 * Opens this computer's installation, makes it on the first start, or completes one whose making
 * was cut short. Rejects with a `LocalShellError` when its key cannot be had.
 */
export async function openInstallationVault({
  directory,
  keyStore,
  workspaceExists,
  renewRecoveryKey = true,
  now = Date.now,
  platform,
}: VaultOptions) {
  requireProtectedKeyStore(keyStore);
  await makeFolderDurably(directory);
  const events: VaultEvent[] = [];
  const note = (event: VaultEvent) => events.push(Object.freeze(event));
  const opening = { files: vaultFolder(directory, platform), keyStore, now, note };
  const count = await opening.files.sweep();
  if (count > 0) note({ kind: 'stale-temporary-files-removed', count });

  const installation = await openInstallationKey(opening, workspaceExists);
  const { installationId, keyId, key, origin } = installation;
  const created = origin === 'created';
  if (created) note({ kind: 'installation-created' });
  let recovery: VaultRecovery | null = null;
  const close = () => {
    recovery?.close();
    wipe(key);
  };
  try {
    recovery = await vaultRecovery(opening, installation);
    if (created || (origin === 'adopted' && renewRecoveryKey)) await recovery.renew();
    const certificate = await openCertificate(opening, installationId);
    await keepInstallationRecord(opening, installation);
    await removeRetiredFile(opening);
    return Object.freeze({
      installationId,
      keyId,
      /** This opening made the installation. */
      created,
      /** Owned by the vault; `dispose` wipes it. */
      installationKey: key,
      certificate,
      events: Object.freeze(events),
      ...recovery.keys,
      ...(await firstBinding(opening, installationId)),
      dispose: close,
    });
  } catch (error) {
    close();
    throw error;
  }
}

/** Written last of all: a vault without it is completed at the next opening. */
async function keepInstallationRecord(
  { files, note }: VaultOpening,
  installation: Installation,
): Promise<void> {
  const { origin } = installation;
  if (origin === 'opened') return;
  const noReplace = origin !== 'record-invalid';
  await files.write('record', installationRecordText(installation), { noReplace });
  if (origin === 'adopted') note({ kind: 'installation-adopted' });
  if (origin === 'record-invalid') note({ kind: 'installation-record-rebuilt' });
}

async function removeRetiredFile({ files, note }: VaultOpening): Promise<void> {
  try {
    await files.removeRetired();
    note({ kind: 'retired-request-secret-removed' });
  } catch (error) {
    const reason = codeOf(error, 'unknown');
    if (reason !== 'ENOENT') note({ kind: 'retired-request-secret-not-removed', reason });
  }
}
