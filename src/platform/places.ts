import { spawnSync } from 'node:child_process';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { safely } from '../shared/guarded.ts';

/** The folders that the computer gives to every program. */
export type PlaceName = 'home' | 'appData' | 'temp' | 'documents' | 'downloads';

const { env, platform } = process;

/** Documents and downloads may have been moved: only the window host knows that. */
export function computerPlace(name: PlaceName): string {
  const home = homedir();
  switch (name) {
    case 'home':
      return home;
    case 'temp':
      return tmpdir();
    case 'appData':
      if (platform === 'win32') return env.APPDATA ?? join(home, 'AppData', 'Roaming');
      if (platform === 'darwin') return join(home, 'Library', 'Application Support');
      // Some have `~/.config` there as it stands: taken from the folder of each start, it would be many.
      return resolve(home, env.XDG_CONFIG_HOME || '.config');
    case 'documents':
      return join(home, 'Documents');
    case 'downloads':
      return join(home, 'Downloads');
  }
}

/** The person's languages, the preferred one first. */
export function preferredLanguages(): readonly string[] {
  const listed = (env.LANGUAGE ?? '').split(':').map(name => name.replace('_', '-'));
  const known = [...listed, ...macLanguages(), systemLocale()].filter(name =>
    safely(() => name !== '' && Intl.getCanonicalLocales(name).length === 1, false),
  );
  return Object.freeze([...new Set(known)]);
}

export function country(): string {
  const [first = systemLocale()] = macLanguages();
  return new Intl.Locale(first).region ?? '';
}

/** macOS tells them only to what a terminal starts; everybody else has to ask. */
function macLanguages(): readonly string[] {
  if (platform !== 'darwin') return [];
  const asked = ['read', '-g', 'AppleLanguages'];
  const { stdout } = spawnSync('/usr/bin/defaults', asked, { encoding: 'utf8', timeout: 2_000 });
  // A list such as `( "he-IL", en )`, each on a line of its own.
  return stdout?.match(/[a-z]{2,3}(?:-\w+)*/gi) ?? [];
}

function systemLocale(): string {
  return Intl.DateTimeFormat().resolvedOptions().locale;
}
