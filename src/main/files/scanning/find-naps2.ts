/*
 * Finds the NAPS2 program on macOS and Windows. A search takes the stored override first, then the
 * fixed folders, then the versioned folders of the installer and last the system's own lookup, and
 * stops at the first hit. The diagnostic goes through the same sources without stopping, and
 * `summarizeNaps2Diagnostic` turns its result into lines to show. Nothing found is kept between
 * calls, so a program installed in the meantime turns up at the next one.
 */
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import {
  isProgramFile,
  NAPS2_MAC_BUNDLE_BINARY,
  validateMacNaps2Path,
} from './mac-program-path.ts';
import { runNaps2 } from './run-naps2.ts';

const CONSOLE = 'NAPS2.Console.exe';
const OVERRIDE_STORE_KEY = 'scanner.naps2.consolePath';
/**
 * For the lookup with `where` alone; without a limit given, `runNaps2` allows far longer.
 */
const WHERE_MS = 5000;

interface Naps2SearchPorts {
  readonly desktop: Pick<PageDesktop, 'application' | 'programs' | 'stores' | 'variable'>;
  readonly platform: NodeJS.Platform;
  readonly clock: Clock;
}

export type Naps2Search = ReturnType<typeof naps2Search>;
type Naps2Diagnostic = Awaited<ReturnType<Naps2Search['getNaps2Diagnostic']>>;

/** Looks for the scanning program that the person has installed, anew each time. */
export function naps2Search(ports: Naps2SearchPorts) {
  const { desktop, platform } = ports;
  const { application, stores, variable } = desktop;
  const isMac = platform === 'darwin';
  const isWindows = platform === 'win32';

  function places() {
    const home = application.folder('home');
    // `||` and not `??`, so that a variable which is set but empty also falls back. Joined with an
    // empty folder, the path would become relative to the working directory.
    const local = variable('LOCALAPPDATA') || join(home, 'AppData', 'Local');
    const roaming = application.folder('appData');
    const programFiles = variable('ProgramFiles') || 'C:\\Program Files';
    const programFilesX86 = variable('ProgramFiles(x86)') || 'C:\\Program Files (x86)';
    const user = variable('USERPROFILE') || home;
    return { home, local, roaming, programFiles, programFilesX86, user };
  }

  // The order decides, as the first hit wins: the shared program folders come before those of the
  // user. One entry on Windows is `C:\Program Files\NAPS2\NAPS2.Console.exe`.
  function fixedPlaces(): readonly string[] {
    const { home, local, roaming, programFiles, programFilesX86, user } = places();
    // Gives `/Applications/NAPS2.app/Contents/MacOS/NAPS2` and the same path below the home
    // folder.
    if (isMac) return ['/', home].map(at => join(at, 'Applications', NAPS2_MAC_BUNDLE_BINARY));
    const folders = [
      ...[programFiles, programFilesX86, join(local, 'Programs'), roaming, local],
      ...[user, join(user, 'Desktop')],
    ];
    return folders.map(folder => join(folder, 'NAPS2', CONSOLE));
  }
  const isThere = isMac ? isProgramFile : existsSync;

  function override(): string | null {
    if (!isMac && !isWindows) return null;
    // A store that cannot be read counts as no override, so that a broken setting does not stop
    // the search.
    const stored = safely(
      () => stores.open({ name: 'scanner-config' }).get(OVERRIDE_STORE_KEY),
      '',
    );
    return typeof stored === 'string' && stored.trim() !== '' ? stored.trim() : null;
  }

  // An override that fails its check is logged and passed over, and the search goes on with the
  // usual places. A stale setting thus does not hide a working installation.
  function overridden(): string | null {
    const stored = override();
    if (stored === null) return null;
    if (isMac) {
      const checked = validateMacNaps2Path(stored);
      // The checked path and not the stored one: a setting that names just `NAPS2.app` comes back
      // as the binary inside it, with links resolved.
      if (checked.ok) return checked.path;
      console.warn(`[scanner] override rejected (${checked.code})`);
    } else {
      if (existsSync(stored)) return stored;
      console.warn(`[scanner] override missing → ${stored}`);
    }
    return null;
  }

  /** Where the program's own installer puts each of its versions. */
  function installedForUser() {
    // The same shape with nothing found, so that callers need not ask for the platform.
    if (isMac) return { root: '', rootExists: false, appDirs: [], foundExe: null };
    const root = join(places().local, 'NAPS2');
    const rootExists = safely(() => statSync(root).isDirectory(), false);
    // Text order, reversed: `app-2` is tried before `app-1`. A folder without the program is
    // passed over for the next, and an unreadable root gives an empty list.
    const appDirs = safely(() => readdirSync(root), [])
      .filter(name => name.startsWith('app-'))
      .sort()
      .reverse();
    const foundExe = appDirs.map(name => join(root, name, CONSOLE)).find(existsSync) ?? null;
    return { root, rootExists, appDirs, foundExe };
  }

  async function askSystem() {
    if (!isWindows) return { ran: false, exitCode: null, stdout: '', stderr: '' };
    const { programs } = desktop;
    try {
      // Within the same bounds as the scanning program itself.
      const { result } = runNaps2({ ...ports, programs }, ['where', CONSOLE], WHERE_MS);
      return { ran: true, ...(await result) };
    } catch (error) {
      // Covers a failed start and a timeout alike. Without an exit code of 0, `foundBySystem`
      // takes nothing from it.
      return { ran: false, exitCode: null, stdout: '', stderr: String(error) };
    }
  }

  async function foundBySystem(): Promise<string | null> {
    const { exitCode, stdout } = await askSystem();
    // `where` prints one match per line in the order of its search, and only the first is
    // considered.
    const [first] = exitCode === 0 ? linesOf(stdout) : [];
    return first && /\.exe$/i.test(first) && existsSync(first) ? first : null;
  }

  async function findNaps2ConsolePath(): Promise<string | null> {
    if (!isMac && !isWindows) return null;
    // Each source is asked only if those before it gave nothing, so the one that has to start a
    // process comes last.
    return (
      overridden() ??
      fixedPlaces().find(isThere) ??
      installedForUser().foundExe ??
      (await foundBySystem())
    );
  }

  return Object.freeze({
    findNaps2ConsolePath,

    /** The program with its first arguments. */
    async resolveNaps2Command(): Promise<readonly [string, ...string[]] | null> {
      const path = await findNaps2ConsolePath();
      if (path === null) return null;
      // Callers add their own arguments after these. On macOS `console` has to come first, while
      // the Windows file is a console program by itself.
      return isMac ? [path, 'console'] : [path];
    },

    /** Everywhere it looked, whatever was found first. */
    async getNaps2Diagnostic() {
      // Worked out on macOS too, where the fallbacks would name Windows folders; the report leaves
      // those fields blank there.
      const { local, roaming, programFiles, programFilesX86, user } = places();
      // The stored text is reported even if it fails the check, so that the person can see which
      // setting was passed over.
      const stored = override();
      const exists =
        stored !== null && (isMac ? validateMacNaps2Path(stored).ok : existsSync(stored));
      // Empty entries, such as a trailing separator leaves, go before the first 8 are taken.
      const path = (variable('PATH') ?? '').split(isMac ? ':' : ';').filter(entry => entry !== '');
      return {
        resolved: await findNaps2ConsolePath(),
        env: {
          platform,
          LOCALAPPDATA: isMac ? '' : local,
          APPDATA: isMac ? '' : roaming,
          ProgramFiles: isMac ? '' : programFiles,
          ProgramFilesX86: isMac ? '' : programFilesX86,
          USERPROFILE: isMac ? '' : user,
          PATH_first_8: path.slice(0, 8),
        },
        candidates: fixedPlaces().map(path => ({ path, exists: isThere(path) })),
        squirrelScan: installedForUser(),
        wherePathLookup: await askSystem(),
        override: { stored, storedExists: stored === null ? null : exists },
      };
    },
  });
}

/** For the person, one line for each place. */
export function summarizeNaps2Diagnostic(found: Naps2Diagnostic) {
  const { resolved, candidates, squirrelScan, wherePathLookup, override } = found;
  const line = (isThere: boolean | null, words: string) => `${isThere ? '✓' : '✗'} ${words}`;
  const checked = candidates.map(({ path, exists }) => line(exists, path));

  const { root, rootExists, appDirs, foundExe } = squirrelScan;
  // A missing root gets a line of its own, but where no root was looked for, as on macOS, there is
  // none.
  if (rootExists) checked.push(line(true, `${root} (${appDirs.length} app-* dirs)`));
  else if (root !== '') checked.push(line(false, `${root} (squirrel root)`));
  if (foundExe !== null) checked.push(line(true, `${foundExe} (squirrel scan)`));

  const { ran, exitCode, stdout } = wherePathLookup;
  const places = exitCode === 0 ? linesOf(stdout) : [];
  // Reports only a lookup that ran and found nothing. One that did not run gets no line, so macOS
  // shows no failed `where`.
  if (ran && places.length === 0) {
    checked.push(line(false, `where ${CONSOLE} (exit ${exitCode ?? '?'})`));
  }
  checked.push(...places.map(place => line(true, `${place} (PATH)`)));

  const { stored, storedExists } = override;
  if (stored !== null) checked.push(line(storedExists, `${stored} (manual override)`));
  return { resolved, checked };
}

/** Without the empty ones, and without the space around them. */
export function linesOf(text: string): readonly string[] {
  // Takes both kinds of line ending: `a\r\n\r\n b` gives `a` and `b`.
  return text
    .split(/\r?\n/)
    .map(line => line.trim())
    .filter(line => line !== '');
}
