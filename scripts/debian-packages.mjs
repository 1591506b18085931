import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { run } from './run.mjs';

/** What shows the windows, by each Python binding: the one that counts first, which older systems lack. */
const BINDINGS = {
  PySide6: ['python3-pyside6.qtwebenginewidgets', 'python3-pyside6.qtpdf'],
  PyQt6: ['python3-pyqt6.qtwebengine', 'python3-pyqt6.qtwebchannel', 'python3-pyqt6.qtpdf'],
};
const namedBinding = BINDINGS[process.env.KELVORA_QT];
/**
 * What the windows are made of: the browser engine, the way to the desktop's services and to what the
 * system knows of processes, idle time, words and letters of all languages, and what knows the fields of
 * a printed form and the program of a file.
 */
export const WINDOWS = [
  { oneOf: namedBinding ? [namedBinding] : Object.values(BINDINGS) },
  'python3-jeepney',
  'python3-psutil',
  'python3-pikepdf',
  'libxss1',
  'qt6-translations-l10n',
  'fonts-noto-core',
  'libglib2.0-bin',
  'shared-mime-info',
];
/**
 * A screen in memory, with what keeps others off it, a window manager, what lets one window be seen
 * through another, and a keyboard and a mouse.
 */
export const VIRTUAL_DISPLAY = ['xvfb', 'xauth', 'openbox', 'xcompmgr', 'xdotool'];
/** The database is compiled when it is installed. */
export const COMPILER = ['g++', 'make', 'python3'];
/** A tray with its letters for the virtual display, a true key store, and what tests compare with. */
export const TESTS = [
  'wmsystemtray',
  'xfonts-base',
  'dbus',
  'gnome-keyring',
  'openssl',
  'procps',
  'poppler-utils',
];

const APT = ['env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', '-o', 'DPkg::Lock::Timeout=300'];
const INSTALL = ['install', '-y', '--no-install-recommends'];
const LISTS = '/var/lib/apt/lists';

/**
 * Installs what is missing when it may, else ends this run with the command that does. What this
 * system doesn't offer is left out, and answered.
 */
export function installDebianPackages(needs) {
  if (!existsSync('/usr/bin/dpkg')) return [];
  const installed = installedPackages();
  const missing = needs
    .map(need => need.oneOf ?? [[need]])
    .filter(choices => !choices.some(names => names.every(name => installed.has(name))));
  if (missing.length === 0) return [];
  let { found, leftOut } = lookUp(missing);
  if (found.length > 0 || !hasLists()) {
    const asRoot = rootCommand() ?? endWithCommands(found);
    run(...asRoot, ...APT, '-qq', 'update');
    ({ found, leftOut } = lookUp(missing));
    if (found.length > 0) {
      console.log(`Installing Debian packages: ${found.join(' ')}`);
      run(...asRoot, ...APT, '-qq', ...INSTALL, ...found);
    }
  }
  if (leftOut.length > 0) console.log(`Left out, for this system has no ${leftOut.join(', ')}`);
  return leftOut;
}

/** Which packages a system has is known only after its first update. */
function endWithCommands(found) {
  const install = ['sudo', 'apt-get', ...INSTALL, ...found].join(' ');
  console.error(
    hasLists()
      ? `Debian packages are missing. Install them:\n  sudo apt-get update\n  ${install}`
      : 'Debian packages are missing. To learn which, try again after:\n  sudo apt-get update',
  );
  process.exit(1);
}

function installedPackages() {
  const format = `\${db:Status-Status} \${Package}\n`;
  const { stdout } = spawnSync('dpkg-query', ['-W', '-f', format], { encoding: 'utf8' });
  return new Set(Array.from(stdout.matchAll(/^installed (.+)$/gm), ([, name]) => name));
}

/** Of each need the first choice that the system offers. */
function lookUp(needs) {
  const offered = hasLists() ? offeredAmong(needs.flat(2)) : new Set(needs.flat(2));
  const found = needs.map(choices => choices.find(names => names.every(name => offered.has(name))));
  return {
    found: found.flatMap(names => names ?? []),
    leftOut: needs.flatMap((choices, at) => (found[at] ? [] : choices.at(-1))),
  };
}

function offeredAmong(names) {
  const env = { ...process.env, LC_ALL: 'C' };
  const { stdout } = spawnSync('apt-cache', ['policy', ...names], { env, encoding: 'utf8' });
  const found = stdout.matchAll(/^(\S+):\n.+\n +Candidate: (?!\(none\))/gm);
  return new Set(Array.from(found, ([, name]) => name));
}

const hasLists = () => readdirSync(LISTS).some(file => file.includes('_Packages'));

/** The words before a command that make it run as root, or null where nobody can give the password. */
function rootCommand() {
  if (process.getuid() === 0) return [];
  const ask = ['-p', 'Debian packages are missing. Password of %p to install them: '];
  const [how, stdio] = process.stdin.isTTY ? [ask, 'inherit'] : [['-n'], 'ignore'];
  return spawnSync('sudo', [...how, 'true'], { stdio }).status === 0 ? ['sudo'] : null;
}
