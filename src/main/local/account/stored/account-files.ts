import { wipe } from '../../../../shared/secret-bytes.ts';
import {
  type SealedFolder,
  type SealedFolderOptions,
  sealedFolder,
} from '../../vault/sealed-folder.ts';
import type { SealedFailure } from '../../vault/sealed-line.ts';

export const ACCOUNT_FILES = Object.freeze({
  'device-key': 'device-key.sealed',
  'account-record': 'account.sealed',
  'sign-in-way': 'sign-in-way.sealed',
});

/** The small secrets by which this computer belongs to an account. */
export type AccountFiles = SealedFolder<keyof typeof ACCOUNT_FILES>;

/** One for a run: its first use sweeps what an interrupted write left in the folder. */
export function accountFiles(
  options: Pick<SealedFolderOptions<never>, 'directory' | 'keyStore' | 'installationId'>,
): AccountFiles {
  return sealedFolder({
    ...options,
    now: Date.now,
    format: 'kelvora-account-sealed',
    files: ACCOUNT_FILES,
  });
}

type StoredSecret<Value, Fault> =
  | { readonly state: 'ok'; readonly value: Value }
  | { readonly state: 'absent' }
  | { readonly state: 'unusable'; readonly reason: SealedFailure | Fault };

/** What stands in one of the files; `fault` names what `read` answers null for. */
export async function storedSecret<Value, const Fault extends string>(
  files: AccountFiles,
  file: keyof typeof ACCOUNT_FILES,
  read: (bytes: Buffer) => Value | null,
  fault: Fault,
): Promise<StoredSecret<Value, Fault>> {
  const found = await files.read(file);
  if (!found.ok) {
    const { failure } = found;
    return failure === 'absent' ? { state: failure } : { state: 'unusable', reason: failure };
  }
  const value = read(found.value);
  wipe(found.value);
  return value === null ? { state: 'unusable', reason: fault } : { state: 'ok', value };
}
