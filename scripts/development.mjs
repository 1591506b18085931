import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { BUILD } from './build.mjs';

/** Its own profile beside an installed program's, and an account service played by the program. */
export async function developmentArguments(profile = developmentProfile()) {
  const local = join(BUILD, 'local');
  const backend = join(local, 'backend');
  const config = {
    format: 'kelvora-local-dev-config/1',
    profile: { userData: profile, logs: join(profile, 'logs') },
    layout: {
      engineEntry: join(backend, 'src/local/engine/engine-host-main.js'),
      backendEntry: join(backend, 'src/local/bootstrap/local-backend-main.js'),
      pageServerEntry: join(local, 'local-page-server.js'),
      pagesAppDirectory: join(local, 'pages/frontend'),
      templateDir: join(local, 'template'),
      engineModule: join(backend, 'engine-for-shell.js'),
      migrationsRoot: backend,
      windowsDirectory: join(local, 'windows'),
      windowBridgeScript: join(local, 'windows/window-bridge.js'),
    },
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
