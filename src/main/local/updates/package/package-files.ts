import { closeSync, lstatSync, openSync, readdirSync, readFileSync, readSync } from 'node:fs';
import { join } from 'node:path';
import { MOST_PACKAGE_FILES } from './package-manifest.ts';

/**
 * What the check asks of the disk. A packed archive must show as the one file that it is: where the
 * ordinary functions open it as a folder, others are to be given.
 */
export type PackageFiles = ReturnType<typeof packageCheckFiles>;

interface FileStatus {
  /** A link is `other`, whatever it leads to. */
  readonly kind: 'file' | 'folder' | 'other';
  readonly bytes: number;
}

/** They wait for the disk: between two of them the check looks at the clock. */
export function packageCheckFiles() {
  return Object.freeze({
    /** Without following a link. */
    status(path: string): FileStatus {
      const status = lstatSync(path);
      const kind = status.isFile() ? 'file' : status.isDirectory() ? 'folder' : 'other';
      return { kind, bytes: status.size };
    },
    list: (folder: string) => readdirSync(folder),
    readWhole: (path: string) => readFileSync(path),
    open: (path: string) => openSync(path, 'r'),
    /** Answers how many bytes there were, 0 at the end. */
    read: (file: number, into: Uint8Array, length: number, position: number) =>
      readSync(file, into, 0, length, position),
    close: closeSync,
  });
}

/**
 * The path of every file below the folder, the manifest among them. Null for a link, for what is
 * neither file nor folder, and for more than a package can hold.
 */
export function filesOfFolder(root: string, files: PackageFiles): ReadonlySet<string> | null {
  const found = new Set<string>();
  const waiting = [''];
  for (let folder = waiting.pop(); folder !== undefined; folder = waiting.pop()) {
    for (const name of files.list(join(root, folder))) {
      const path = folder === '' ? name : `${folder}/${name}`;
      const { kind } = files.status(join(root, path));
      if (kind === 'other') return null;
      if (kind === 'folder') waiting.push(path);
      else found.add(path);
      // The manifest lists every file but itself.
      if (found.size + waiting.length > MOST_PACKAGE_FILES + 1) return null;
    }
  }
  return found;
}
