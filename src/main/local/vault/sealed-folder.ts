import { join } from 'node:path';
import {
  makeFolderDurably,
  readOptional,
  removeStaleTemporaryFiles,
  writeFileAtomic,
} from '../../../shared/atomic-file.ts';
import type { KeyStore } from './key-store.ts';
import { type SealedReading, sealedEnvelopes } from './sealed-envelope.ts';

export interface SealedFolderOptions<Purpose extends string> {
  readonly directory: string;
  readonly format: string;
  /** The one file of each purpose. */
  readonly files: Readonly<Record<Purpose, string>>;
  readonly keyStore: KeyStore;
  readonly installationId: string;
  /** The installation key's id, to which the files are bound besides. */
  readonly keyId?: string | undefined;
  readonly now: () => number;
  readonly platform?: NodeJS.Platform | undefined;
}

export interface SealedFolder<Purpose extends string> {
  /** The caller wipes the value. Throws when the file cannot be read or the key store is away. */
  read(purpose: Purpose): Promise<SealedReading<Purpose>>;
  /** Replaces the file whole; `markers` are further texts that must not lie open in it. */
  write(purpose: Purpose, value: Buffer, markers?: readonly (string | Uint8Array)[]): Promise<void>;
}

/** A folder of small sealed files; its first use makes it and sweeps what a crash left there. */
export function sealedFolder<Purpose extends string>({
  directory,
  format,
  files,
  keyStore,
  installationId,
  keyId,
  now,
  platform,
}: SealedFolderOptions<Purpose>): SealedFolder<Purpose> {
  const purposes = Object.keys(files) as Purpose[];
  const envelopes = sealedEnvelopes({ format, purposes, maxBytes: MAX_FILE_BYTES, keyId });
  let preparation: Promise<void> | null = null;

  function prepare(): Promise<void> {
    preparation ??= prepareFolder().catch(error => {
      preparation = null;
      throw error;
    });
    return preparation;
  }

  async function prepareFolder() {
    await makeFolderDurably(directory);
    await removeStaleTemporaryFiles(directory, Object.values(files));
  }

  return Object.freeze({
    async read(purpose: Purpose) {
      await prepare();
      const bytes = await readOptional(join(directory, files[purpose]));
      return envelopes.readSealed(keyStore, bytes, purpose, installationId);
    },

    async write(purpose: Purpose, value: Buffer, markers: readonly (string | Uint8Array)[] = []) {
      await prepare();
      const text = envelopes.buildEnvelope(
        keyStore,
        purpose,
        installationId,
        value,
        now(),
        markers,
      );
      await writeFileAtomic(join(directory, files[purpose]), text, { platform });
    },
  });
}

const MAX_FILE_BYTES = 65_536;
