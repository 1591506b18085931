import { isSignInWay } from '../../../shared/sign-in-ways.ts';
import { nullable, type Read, readMembers } from '../../../shared/strict-read.ts';
import type { LocalVimraAccountClient } from '../account/account-client.ts';
import type { AccountFiles } from '../account/stored/account-files.ts';
import { writeSignInWay } from '../account/stored/sign-in-way-file.ts';
import type { EngineFacade } from '../engine/engine-facade.ts';
import { type LocalPinStore, SHOWN_ACCOUNT } from '../vault/unlock/pin-store.ts';
import { withBackupKey } from './restore-check.ts';

/**
 * By which a person on a new computer knows the account to sign in to. No more of it travels than
 * its card shows: the rest would make two computers one to the account service.
 */
export type AccountInBackup = Read<typeof ACCOUNT>;

const ACCOUNT = { ...SHOWN_ACCOUNT, way: nullable(isSignInWay) };

export async function accountForBackup(
  pins: Pick<LocalPinStore, 'shownAccount'>,
  client: Pick<LocalVimraAccountClient, 'lastSignInWay'>,
): Promise<AccountInBackup | null> {
  const shown = await pins.shownAccount().catch(() => null);
  return shown && { ...shown, way: await client.lastSignInWay() };
}

/** Null also for a backup from before this was written. */
export function accountInBackup(
  engine: Pick<EngineFacade, 'readWorkspaceArchiveSummary'>,
  archivePath: string,
  installationKey: Uint8Array,
): Promise<AccountInBackup | null> {
  return withBackupKey(installationKey, async backupKey => {
    const { account } = await engine.readWorkspaceArchiveSummary(archivePath, backupKey);
    return readMembers(account, ACCOUNT);
  });
}

export async function keepAccountOfBackup(
  { way, ...shown }: AccountInBackup,
  pins: Pick<LocalPinStore, 'recordShownAccount'>,
  files: AccountFiles,
): Promise<void> {
  await pins.recordShownAccount(shown);
  if (way !== null) await writeSignInWay(files, way);
}
