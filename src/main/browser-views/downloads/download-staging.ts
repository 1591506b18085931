import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import { ownTemporaryFolder } from '../../../shared/own-temporary-folder.ts';
import { isOtherRunAlive, runName } from '../../../shared/process-alive.ts';

export interface DownloadStaging {
  /** Where the file of this name may be written. Throws when the folder is not the person's alone. */
  prepare(name: string): string;
}

/** Files from outside on their way into the workspace; what a crash has left there goes at once. */
export function openDownloadStaging(temporaryFolder: string): DownloadStaging {
  const folder = ownTemporaryFolder(temporaryFolder, 'vimra-local-download-staging');
  const run = runName();

  for (const left of folder.left()) {
    for (const name of safely(() => readdirSync(left), [])) {
      if (isOtherRunAlive(name)) continue;
      safely(() => rmSync(join(left, name), { recursive: true }), undefined);
    }
  }

  return Object.freeze({
    prepare(name: string) {
      folder.prepare();
      const own = join(folder.path, run);
      mkdirSync(own, { recursive: true, mode: 0o700 });
      return join(own, name);
    },
  });
}
