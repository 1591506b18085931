import { createHash } from 'node:crypto';
import { existsSync, statSync } from 'node:fs';
import { cp, readdir, readFile, writeFile } from 'node:fs/promises';
import { isBuiltin } from 'node:module';
import { join, sep } from 'node:path';
import { ROOT } from './run.mjs';

const PACKAGES = join(ROOT, 'node_modules');
const LICENCE = /(^|\/)licen[cs]e[^/]*$/i;
const RUNS = /\.([cm]?js|json|node)$/i;
/** What a native package is compiled from and tried with. */
const SOURCES = /^(deps|src|test)\/|^build\/Release\/(obj|test_)/;
/** Packages that only fetch others, which a finished program never does. */
const INSTALLERS = ['prebuild-install'];

/**
 * Puts the packages that the bundles leave outside beside them, with all that these need. Of those that
 * the bundles hold, only the licence.
 */
export async function addPackages(folder, { inputs, outputs }) {
  // Node takes a script for a module only where this says so.
  await writeFile(join(folder, 'package.json'), '{ "type": "module" }\n');
  const imports = Object.values(outputs).flatMap(output => output.imports);
  const names = new Set(
    imports
      .filter(({ external, path }) => external && !isBuiltin(path))
      .map(({ path }) => nameOfPackage(path)),
  );
  for (const name of names) {
    const from = join(PACKAGES, name);
    const { dependencies, optionalDependencies } = JSON.parse(
      await readFile(join(from, 'package.json'), 'utf8'),
    );
    for (const needed of Object.keys({ ...dependencies, ...optionalDependencies })) {
      // Optional ones are those of other systems, of which only this one's was installed.
      if (!INSTALLERS.includes(needed) && existsSync(join(PACKAGES, needed))) names.add(needed);
    }
    await add(name, file => (RUNS.test(file) || LICENCE.test(file)) && !SOURCES.test(file));
  }
  const held = Object.keys(inputs).filter(path => path.startsWith(HELD));
  for (const name of new Set(held.map(path => nameOfPackage(path.slice(HELD.length)))))
    await add(name, file => LICENCE.test(file));

  async function add(name, isWanted) {
    for (const file of (await filesBelow(join(PACKAGES, name))).filter(isWanted))
      await cp(join(PACKAGES, name, file), join(folder, 'node_modules', name, file));
  }
}

const HELD = 'node_modules/';

function nameOfPackage(path) {
  return path
    .split('/')
    .slice(0, path.startsWith('@') ? 2 : 1)
    .join('/');
}

/**
 * Lists every file of a folder in it, and answers the digest of the list: the program that is built
 * with it checks all of them at each start (`src/main/local/updates/package`).
 */
export async function writePackageManifest(folder) {
  const files = [];
  for (const path of await filesBelow(folder)) {
    const content = await readFile(join(folder, path));
    files.push({ path, bytes: content.length, sha256: sha256(content) });
  }
  const manifest = JSON.stringify({
    format: 'kelvora-local-package-manifest/2',
    files,
    totals: { files: files.length, bytes: files.reduce((sum, { bytes }) => sum + bytes, 0) },
  });
  await writeFile(join(folder, 'package-manifest.json'), manifest);
  return sha256(manifest);
}

/** Their paths with `/` between the parts, in the order of their characters. */
async function filesBelow(folder) {
  const found = await readdir(folder, { recursive: true });
  return found
    .filter(path => statSync(join(folder, path)).isFile())
    .map(path => path.split(sep).join('/'))
    .sort();
}

function sha256(content) {
  return createHash('sha256').update(content).digest('hex');
}
