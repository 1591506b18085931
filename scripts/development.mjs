import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { BUILD } from './build.mjs';

const LAYOUT = new URL('../src/main/local/configuration/installed-layout.json', import.meta.url);

/** Its own profile beside an installed program's, and an account service played by the program. */
export async function developmentArguments(profile = developmentProfile()) {
  const layout = JSON.parse(readFileSync(LAYOUT, 'utf8'));
  const config = {
    format: 'kelvora-local-dev-config/1',
    profile: { userData: profile, logs: join(profile, 'logs') },
    layout: Object.fromEntries(
      Object.entries(layout).map(([part, path]) => [part, join(BUILD, 'local', path)]),
    ),
    account: { serviceOrigin: `http://127.0.0.1:${portOf(profile)}` },
    allowLoopbackHttp: true,
    language: null,
  };
  const file = join(profile, 'development.json');
  mkdirSync(profile, { recursive: true });
  writeFileSync(file, JSON.stringify(config, null, 2));
  return [`--kelvora-local-dev-config=${file}`];
}

/** A workspace stays bound to its service's address, and two profiles may run side by side. */
function portOf(profile) {
  return 20_000 + (createHash('sha256').update(profile).digest().readUInt16BE() % 10_000);
}

function developmentProfile() {
  const base = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
  return join(base, 'Kelvora', 'vimra-local-dev');
}
