import { existsSync, readFileSync } from 'node:fs';
import { cp, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { build as bundle, stop } from 'esbuild';
import { addPackages, writePackageManifest } from './package-folder.mjs';
import { ROOT } from './run.mjs';

/** The built program, laid out as in an installed application. */
export const BUILD = process.env.KELVORA_BUILD_FOLDER ?? join(ROOT, 'build/program');
export const MAIN = join(BUILD, 'local-main.js');
export const SERVICES = join(BUILD, 'development/services.js');

const ENTRY = { 'src/main/local/entry.ts': 'local-main' };

const FOR_NODE = {
  'programs/engine/engine-module.ts': 'local/backend/engine-for-shell',
  'programs/engine/engine-main.ts': 'local/backend/src/local/engine/engine-host-main',
  'programs/engine/engine-worker-main.ts': 'local/backend/src/local/engine/engine-worker-main',
  'programs/engine/engine-damage-main.ts': 'local/backend/src/local/engine/engine-damage-main',
  'programs/backend/backend-main.ts': 'local/backend/src/local/bootstrap/local-backend-main',
  'programs/pages/pages-main.ts': 'local/local-page-server',
};

const FOR_PAGES = {
  'src/page-bridges/page-bridge.ts': 'page-bridge',
  'src/page-bridges/window-bridge.ts': 'local/windows/window-bridge',
  'src/card-page/local-window.tsx': 'local/windows/local-window',
  'src/card-page/local-window.css': 'local/windows/local-window',
  'programs/pages/app/desktop.tsx': 'local/pages/frontend/desktop',
  'programs/pages/app/panel.tsx': 'local/pages/frontend/panel',
  'programs/pages/app/file.tsx': 'local/pages/frontend/file',
  'programs/pages/app/desktop.css': 'local/pages/frontend/desktop',
};

const COPIED = {
  'src/card-page/local-window.html': 'local/windows/local-window.html',
  'programs/engine/migrations': ['local/backend/migrations', 'local/template/migrations'],
  'src/platform/window-host': 'window-host',
  'resources/icons': 'icons',
  'resources/offline.html': 'offline.html',
};

/** Python leaves its own builds beside what it runs from here, with this computer's paths in them. */
const COPYING = { recursive: true, filter: from => basename(from) !== '__pycache__' };

/** What a release is built with; any other build takes the program's development values. */
export const RELEASE = {
  version: JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8')).version,
  madeAt: new Date().toISOString().replace(/\.\d+/, ''),
  packaged: true,
  packageManifestDigest: '',
  localHost: 'workspace.kelvora.internal',
  loopbackHttp: false,
  accountServiceOrigin: process.env.KELVORA_ACCOUNT_SERVICE ?? null,
  ownDomains: process.env.KELVORA_OWN_DOMAINS?.split(',') ?? [],
  privacyAddress: process.env.KELVORA_PRIVACY_ADDRESS ?? null,
  updates: process.env.KELVORA_UPDATES
    ? JSON.parse(readFileSync(process.env.KELVORA_UPDATES, 'utf8'))
    : null,
};

/** The second values of the maker's clients at Google, which no source may hold. */
export const GOOGLE_CLIENTS = process.env.KELVORA_GOOGLE_CLIENTS;

const BUNDLE = {
  absWorkingDir: ROOT,
  bundle: true,
  // Whatever runs keeps its whole text.
  minifyWhitespace: true,
  minifySyntax: true,
  sourcemap: true,
  logLevel: 'warning',
};
const NODE = {
  platform: 'node',
  format: 'esm',
  target: 'node20',
  packages: 'external',
  // Node keeps a text in two bytes a letter once one of them is Hebrew, and all of it as long as it runs.
  // In a pattern such a letter stays as it is written.
  charset: 'ascii',
};
/** Bundled, unlike other packages: what Node itself reads of this old kind takes it ten times the memory. */
const WITH_WS = {
  alias: { ws: join(ROOT, 'node_modules/ws/wrapper.mjs') },
  banner: {
    js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);",
  },
  // It looks for faster helpers, which nobody installs.
  define: {
    'process.env.WS_NO_BUFFER_UTIL': '"1"',
    'process.env.WS_NO_UTF_8_VALIDATE': '"1"',
  },
};
/** For whatever runs from this folder, beside the packages installed here. */
export const NODE_BUNDLE = { ...BUNDLE, ...NODE };

/**
 * A release runs wherever its folder lies, without this project: what it needs of packages lies in it.
 */
export async function build({ folder = BUILD, release = false } = {}) {
  await rm(folder, { recursive: true, force: true });
  const define = values => (release ? { KELVORA_BUILD: JSON.stringify(values) } : {});
  const shared = {
    ...BUNDLE,
    outdir: folder,
    // Else every Hebrew and Arabic letter takes six.
    charset: 'utf8',
    // A release is checked at each start, byte by byte.
    sourcemap: !release,
    metafile: true,
    define: define(RELEASE),
  };
  const local = join(folder, 'local');
  const beside = Promise.all([
    bundle({
      ...shared,
      ...NODE,
      ...WITH_WS,
      define: { ...shared.define, ...WITH_WS.define },
      entryPoints: entries(FOR_NODE),
    }),
    // The oldest browser engine that shows the windows.
    bundle({ ...shared, entryPoints: entries(FOR_PAGES), format: 'iife', target: 'chrome102' }),
    ...Object.entries(COPIED).flatMap(([from, places]) =>
      [places].flat().map(to => cp(join(ROOT, from), join(folder, to), COPYING)),
    ),
    release && GOOGLE_CLIENTS && cp(GOOGLE_CLIENTS, join(local, 'google-clients.json')),
  ]);
  const values = { ...RELEASE };
  if (release) {
    const [programs, pages] = await beside;
    await addPackages(local, programs.metafile);
    await addPackages(local, pages.metafile);
    // The program knows what must lie beside it, so it is bundled last.
    values.packageManifestDigest = await writePackageManifest(local);
  }
  const [main] = await Promise.all([
    // In parts: the first of them begins what the others need.
    bundle({
      ...shared,
      ...NODE,
      define: define(values),
      entryPoints: entries(ENTRY),
      splitting: true,
    }),
    beside,
  ]);
  if (release) await addPackages(folder, main.metafile);
  // The bundler's own program would stay for as long as this one.
  await stop();
}

/** What plays the account service beside a development run; a release never holds it. */
export async function buildServices() {
  const entryPoints = ['development/services.ts'];
  await bundle({ ...NODE_BUNDLE, entryPoints, outfile: SERVICES });
  await stop();
}

/** The services are built last. */
export const isBuilt = () => existsSync(SERVICES);

function entries(outputs) {
  return Object.entries(outputs).map(([from, to]) => ({ in: from, out: to }));
}
