import type { KeyStore } from '../../vault/key-store.ts';
import { type SealedFolder, sealedFolder } from '../../vault/sealed-folder.ts';

export const ACCOUNT_FILES = Object.freeze({
  'device-key': 'device-key.sealed',
  'account-record': 'account.sealed',
  'sign-in-way': 'sign-in-way.sealed',
});

/** The small secrets by which this computer belongs to an account. */
export type AccountFiles = SealedFolder<keyof typeof ACCOUNT_FILES>;

interface AccountFilesOptions {
  readonly directory: string;
  readonly keyStore: KeyStore;
  readonly installationId: string;
  readonly now?: (() => number) | undefined;
  readonly platform?: NodeJS.Platform | undefined;
}

/** One for a run: its first use sweeps what an interrupted write left in the folder. */
export function accountFiles({ now = Date.now, ...options }: AccountFilesOptions): AccountFiles {
  return sealedFolder({ ...options, now, format: 'kelvora-account-sealed', files: ACCOUNT_FILES });
}
