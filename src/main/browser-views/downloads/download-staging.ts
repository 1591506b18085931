import { chmodSync, lstatSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import { processAlive } from '../../../shared/process-alive.ts';

export interface DownloadStaging {
  /** Where the file of this name may be written. Throws when the folder is not the person's alone. */
  prepare(name: string): string;
}

/** Files from outside on their way into the workspace; what a crash has left there goes at once. */
export function openDownloadStaging(folder: string): DownloadStaging {
  // Another run of the same person may have files there.
  const own = join(folder, String(process.pid));

  function makeOwn(wanted: string) {
    mkdirSync(wanted, { recursive: true, mode: 0o700 });
    const found = lstatSync(wanted);
    const isOwn = process.getuid === undefined || found.uid === process.getuid();
    if (!found.isDirectory() || !isOwn) throw new Error('The folder belongs to somebody else.');
    chmodSync(wanted, 0o700);
  }

  safely(() => {
    makeOwn(folder);
    for (const name of readdirSync(folder)) {
      const left = join(folder, name);
      if (left === own || !processAlive(Number(name))) rmSync(left, { recursive: true });
    }
  }, undefined);

  return Object.freeze({
    prepare(name: string) {
      makeOwn(folder);
      makeOwn(own);
      return join(own, name);
    },
  });
}
