import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import {
  flushFolder,
  makeFolderDurably,
  readOptional,
  removeStaleTemporaryFiles,
  writeFileAtomic,
} from '../../../shared/atomic-file.ts';
import { diskReserve } from '../../../shared/disk-reserve.ts';
import type { KeyStore } from './key-store.ts';
import { sealedEnvelopes } from './sealed-line.ts';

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

export type SealedFolder<Purpose extends string> = ReturnType<typeof sealedFolder<Purpose>>;

interface SealedWriteOptions {
  /** Further texts that must not lie open in the file. */
  readonly markers?: readonly (string | Uint8Array)[];
  /** Throws an `AtomicTargetExistsError` where the file stands already. */
  readonly noReplace?: boolean;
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
}: SealedFolderOptions<Purpose>) {
  const purposes = Object.keys(files) as Purpose[];
  const envelopes = sealedEnvelopes({ format, purposes, maxBytes: MAX_FILE_BYTES, keyId });
  const spare = diskReserve(join(directory, SPARE), SPARE_BYTES);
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
    /** The caller wipes the value. Throws when the file cannot be read or the key store is away. */
    async read(purpose: Purpose) {
      await prepare();
      const bytes = await readOptional(join(directory, files[purpose]));
      return envelopes.readSealed(keyStore, bytes, purpose, installationId);
    },

    /** Writes the file whole, in the place of an earlier one. */
    async write(purpose: Purpose, value: Buffer, { markers, noReplace }: SealedWriteOptions = {}) {
      await prepare();
      const text = envelopes.buildEnvelope(
        keyStore,
        purpose,
        installationId,
        value,
        now(),
        markers,
      );
      const path = join(directory, files[purpose]);
      await spare.use(() => writeFileAtomic(path, text, { noReplace, platform }));
      // The file that was replaced has left its own room.
      await spare.fill();
    },

    /** Also when it is gone already. */
    async remove(purpose: Purpose) {
      await prepare();
      await rm(join(directory, files[purpose]), { force: true });
      await flushFolder(directory, platform);
    },
  });
}

const MAX_FILE_BYTES = 65_536;
/** A full disk must refuse neither the right PIN, whose counter is written first, nor a new token. */
const SPARE = '.spare';
const SPARE_BYTES = 16_384;
