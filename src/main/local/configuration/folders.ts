/*
 * Works out where a run's data and logs lie, without creating anything on disk.
 * `localApplicationProfile` picks the base folder by platform, `localDataFolders` takes the
 * resulting `userData` and adds the program's own places, and `workspaceFolders` lays out
 * everything that belongs to the workspace under one `local` folder.
 */
import { LOCAL_APPLICATION_IDENTITY } from '../../../shared/identity.ts';
import { pathRules } from '../../utils/path-rules.ts';
import type { ComputerPlaces } from '../removal/local-removal-places.ts';

/** Where a run keeps everything it writes. */
export type LocalProfile = Readonly<{ userData: string; logs: string }>;

interface ProfileInput extends ComputerPlaces {
  readonly folder?: string;
}

/**
 * One to 64 lower-case letters, digits and hyphens, with no hyphen at either end. `dev-2` passes;
 * `..` and `a/b` do not, so the name cannot lead out of the profile root.
 */
const FOLDER_NAME = /^[a-z0-9](?:[a-z0-9-]{0,62}[a-z0-9])?$/;

export function localApplicationProfile({
  platform,
  localAppData = '',
  appData,
  home,
  folder = LOCAL_APPLICATION_IDENTITY.profileFolder,
}: ProfileInput): LocalProfile {
  if (!FOLDER_NAME.test(folder)) {
    throw new Error('The Local profile folder must be a plain folder name.');
  }
  const { join, isAbsolute } = pathRules(platform);
  const own = [LOCAL_APPLICATION_IDENTITY.profileRoot, folder];
  if (platform === 'darwin') {
    return Object.freeze({
      userData: join(appData, ...own),
      logs: join(home, 'Library', 'Logs', ...own),
    });
  }
  // A local data folder that is not absolute is replaced by the usual place below the home folder.
  // The result counts only on Windows.
  const windowsBase = isAbsolute(localAppData) ? localAppData : join(home, 'AppData', 'Local');
  // Platforms other than macOS keep their logs inside `userData`, so removing that folder takes
  // the logs with it.
  const userData = join(platform === 'win32' ? windowsBase : appData, ...own);
  return Object.freeze({ userData, logs: join(userData, 'logs') });
}

/**
 * For `/u` on Linux this gives `/u/local/vault`, `/u/local/updates` and `/u/local-shell.json`.
 */
export function localDataFolders(userData: string, platform: NodeJS.Platform) {
  const { join } = pathRules(platform);
  return Object.freeze({
    ...workspaceFolders(join(userData, 'local'), platform),
    shellPreferences: join(userData, 'local-shell.json'),
    updates: join(userData, 'local', UPDATES_FOLDER),
  });
}

/** Lies beside the workspace's folders, but belongs to the program, whichever workspace it opens. */
export const UPDATES_FOLDER = 'updates';

export function workspaceFolders(local: string, platform: NodeJS.Platform) {
  const { join } = pathRules(platform);
  return Object.freeze({
    /** Holds all of the workspace; the preferences alone lie beside it. */
    local,
    vault: join(local, 'vault'),
    unlock: join(local, 'vault', 'unlock'),
    account: join(local, 'account'),
    engineRoot: join(local, 'engine'),
    fileStorageRoot: join(local, 'files'),
    backendWorkingDirectory: join(local, 'backend'),
    upgradeBackups: join(local, 'upgrade-backups'),
    parts: join(local, 'parts'),
    /** Short, since Office programs refuse long paths. */
    workingCopyRoot: join(local, 'wc'),
  });
}
