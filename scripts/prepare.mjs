import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { COMPILER, installDebianPackages } from './debian-packages.mjs';
import { ROOT, run } from './run.mjs';
import { takeTurn } from './turn.mjs';

/**
 * Brings a machine and a fresh clone to where the program can be built and run. Answers the Debian
 * packages that it goes without.
 */
export async function prepare(debianPackages) {
  const endTurn = await takeTurn();
  const installed = areNodePackagesInstalled();
  const leftOut = installDebianPackages(
    installed ? debianPackages : [...debianPackages, ...COMPILER],
  );
  if (!installed) {
    console.log('Installing the Node packages. The database among them is compiled: some minutes.');
    installNodePackages();
  }
  endTurn();
  return leftOut;
}

/** The database's compiler gives its folder's path to a shell, which must find no signs of its own there. */
function installNodePackages() {
  const install = ['npm', 'ci', '--no-audit', '--no-fund'];
  if (process.platform === 'win32' || !/[\s"$&'();<>`|\\]/.test(ROOT)) {
    run(...install);
    return;
  }
  const elsewhere = mkdtempSync(join(tmpdir(), 'kelvora-packages-'));
  process.once('exit', () => rmSync(elsewhere, { recursive: true, force: true }));
  for (const file of ['package.json', 'package-lock.json'])
    cpSync(join(ROOT, file), join(elsewhere, file));
  run(...install, '--prefix', elsewhere);
  const packages = join(ROOT, 'node_modules');
  rmSync(packages, { recursive: true, force: true });
  cpSync(join(elsewhere, 'node_modules'), packages, { recursive: true, verbatimSymlinks: true });
}

/** Compares versions, not times: a checkout gives the lock file a new time and changes nothing. */
function areNodePackagesInstalled() {
  const record = join(ROOT, 'node_modules/.package-lock.json');
  if (!existsSync(record)) return false;
  const installed = packagesOf(record);
  return Object.entries(packagesOf(join(ROOT, 'package-lock.json'))).every(
    ([path, { version, optional }]) =>
      path === '' || optional || installed[path]?.version === version,
  );
}

function packagesOf(lockFile) {
  return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
}
