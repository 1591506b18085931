/*
 * Decides which folders a removal may delete. The given path must match the one derived from the
 * computer's places; then names, real directories and links are checked on the disk, and a failed
 * check throws. Callers go on with the returned paths.
 */
import { lstatSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { codedError } from '../../../shared/coded-error.ts';
import { safely } from '../../../shared/guarded.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../../../shared/identity.ts';
import { localApplicationProfile } from '../configuration/folders.ts';
import type { ComputerPlaces } from './local-removal-places.ts';

export class LocalRemovalError extends codedError('LocalRemovalError', {
  LOCAL_REMOVAL_REFUSED: 'LOCAL_REMOVAL_REFUSED',
}) {}

/** Admits only the profile folder that this edition keeps on this computer; else it throws. */
export function removableFolders(profile: string, places: ComputerPlaces) {
  const { platform } = places;
  const expected = localApplicationProfile(places);
  if (!sameFolder(profile, expected.userData, platform)) refuse();
  guardFolder(expected.userData, dirname(dirname(expected.userData)), platform);
  // Logs that are missing or a link are left out, and the profile alone is returned; a real logs
  // folder must pass the guard too, or the whole call throws.
  if (platform !== 'darwin' || !isRealFolder(expected.logs)) {
    return Object.freeze({ profile: expected.userData, logs: null });
  }
  guardFolder(expected.logs, dirname(dirname(expected.logs)), platform);
  return Object.freeze({ profile: expected.userData, logs: expected.logs });
}

/** The folder bears the edition's names, and no link between the base and it leads elsewhere. */
function guardFolder(folder: string, base: string, platform: NodeJS.Platform): void {
  const parent = dirname(folder);
  const { profileRoot, profileFolder } = LOCAL_APPLICATION_IDENTITY;
  if (basename(folder) !== profileFolder || basename(parent) !== profileRoot) refuse();
  if (!isRealFolder(folder) || !isRealFolder(parent)) refuse();
  if (!sameFolder(dirname(parent), base, platform)) refuse();
  // Both sides resolve the base, so a base that is itself a link still passes; a path that can't
  // be resolved counts as not straight.
  const straight = safely(
    () => sameFolder(realpathSync(parent), join(realpathSync(base), profileRoot), platform),
    false,
  );
  if (!straight) refuse();
}

function sameFolder(a: string, b: string, platform: NodeJS.Platform): boolean {
  const [left, right] = [resolve(a), resolve(b)];
  // `Local` and `local` are two folders on Linux, but one here on other platforms.
  if (platform === 'linux') return left === right;
  return left.toLowerCase() === right.toLowerCase();
}

export function isRealFolder(folder: string): boolean {
  // lstat does not follow a link, so a link to a folder yields false, as does a missing path.
  return safely(() => lstatSync(folder).isDirectory(), false);
}

export function refuse(): never {
  throw new LocalRemovalError('LOCAL_REMOVAL_REFUSED');
}
