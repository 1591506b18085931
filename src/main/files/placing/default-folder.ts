/*
 * Finds the folder a file dialog should open in: downloads first, then home, whichever first
 * resolves to an existing directory.
 */
import { safely } from '../../../shared/guarded.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { isAbsolutePath } from '../../utils/path-rules.ts';
import type { Disk } from './disk.ts';

interface DefaultFolderPorts {
  readonly desktop: Pick<PageDesktop, 'application'>;
  readonly disk: Pick<Disk, 'realpath' | 'stat'>;
}

/** Where a file dialog begins, free of links; null when the person has no such folder. */
export async function defaultFolder(ports: DefaultFolderPorts): Promise<string | null> {
  return (await trueFolder('downloads', ports)) ?? trueFolder('home', ports);
}

async function trueFolder(
  name: 'downloads' | 'home',
  { desktop: { application }, disk }: DefaultFolderPorts,
): Promise<string | null> {
  const path = safely(() => application.folder(name), '');
  if (!isAbsolutePath(path, application.platform)) return null;
  try {
    // Resolving comes first, so the directory check and the answer concern the same real path. A
    // missing folder rejects here and ends as null, which lets the caller go on to home.
    const canonical = await disk.realpath(path);
    return (await disk.stat(canonical)).isDirectory() ? canonical : null;
  } catch {
    return null;
  }
}
