import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { safely } from '../shared/guarded.ts';

/** The folders that the computer gives to every program. */
export type PlaceName = 'home' | 'appData' | 'temp' | 'documents' | 'downloads';

type Environment = Readonly<Record<string, string | undefined>>;

export function computerPlace(
  name: PlaceName,
  platform: NodeJS.Platform = process.platform,
  env: Environment = process.env,
): string {
  const home = homedir();
  switch (name) {
    case 'home':
      return home;
    case 'temp':
      return tmpdir();
    case 'appData':
      if (platform === 'win32') return env.APPDATA ?? join(home, 'AppData', 'Roaming');
      if (platform === 'darwin') return join(home, 'Library', 'Application Support');
      return env.XDG_CONFIG_HOME || join(home, '.config');
    case 'documents':
      return namedFolder('DOCUMENTS', home, platform, env) ?? join(home, 'Documents');
    case 'downloads':
      return namedFolder('DOWNLOAD', home, platform, env) ?? join(home, 'Downloads');
  }
}

/** Linux desktops name these folders in the person's language and keep the names in a file. */
function namedFolder(name: string, home: string, platform: NodeJS.Platform, env: Environment) {
  if (platform !== 'linux') return null;
  const file = join(computerPlace('appData', platform, env), 'user-dirs.dirs');
  const lines = safely(() => readFileSync(file, 'utf8'), '');
  const folder = new RegExp(`^XDG_${name}_DIR="(.+)"$`, 'm').exec(lines)?.[1];
  return folder?.replace(/^\$HOME/, home) ?? null;
}

/** The person's languages, the preferred one first. */
export function preferredLanguages(env: Environment = process.env): readonly string[] {
  const listed = (env.LANGUAGE ?? '').split(':').map(name => name.replace('_', '-'));
  const known = [...listed, systemLocale()].filter(name =>
    safely(() => name !== '' && Intl.getCanonicalLocales(name).length === 1, false),
  );
  return Object.freeze([...new Set(known)]);
}

export function country(): string {
  return new Intl.Locale(systemLocale()).region ?? '';
}

function systemLocale(): string {
  return Intl.DateTimeFormat().resolvedOptions().locale;
}
