import { spawnSync } from 'node:child_process';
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
  refuseOldNode();
  const endTurn = await takeTurn();
  const installed = areNodePackagesInstalled() && isDatabaseCompiled();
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

/** It would fail only after some minutes, and not say why. */
function refuseOldNode() {
  const { engines } = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8'));
  const oldest = engines.node.replace('>=', '');
  const { node } = process.versions;
  if (node.localeCompare(oldest, 'en', { numeric: true }) >= 0) return;
  console.error(`This is Node ${node}, and Kelvora Local needs ${oldest} or later.`);
  process.exit(1);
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

/** For this Node. A process that tried one for another version could not open its successor either. */
function isDatabaseCompiled() {
  const script = "new (require('better-sqlite3-multiple-ciphers'))(':memory:')";
  return spawnSync(process.execPath, ['-e', script], { cwd: ROOT }).status === 0;
}

function packagesOf(lockFile) {
  return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
}
