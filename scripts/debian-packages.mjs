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
 * What the windows are made of: the browser engine, the way to the desktop's services, idle time,
 * words and letters of all languages, and what knows the program of a file.
 */
export const WINDOWS = [
  { oneOf: namedBinding ? [namedBinding] : Object.values(BINDINGS) },
  'python3-jeepney',
  'libxss1',
  'qt6-translations-l10n',
  'fonts-noto-core',
  'libglib2.0-bin',
  'shared-mime-info',
];
/** A screen in memory, with a window manager and what lets one window be seen through another. */
export const VIRTUAL_DISPLAY = ['xvfb', 'openbox', 'xcompmgr'];
/** The database is compiled when it is installed. */
export const COMPILER = ['g++', 'make', 'python3'];
/** A keyboard and a tray with its letters for the virtual display, a true key store, and what tests compare with. */
export const TESTS = [
  'xdotool',
  'wmsystemtray',
  'xfonts-base',
  'dbus',
  'gnome-keyring',
  'openssl',
  'procps',
  'poppler-utils',
];

const APT = ['env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', '-o', 'DPkg::Lock::Timeout=300'];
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
  const asRoot = rootCommand();
  let { found, leftOut } = lookUp(missing);
  if (asRoot !== null && (found.length > 0 || !hasLists())) {
    run(...asRoot, ...APT, '-qq', 'update');
    ({ found, leftOut } = lookUp(missing));
  }
  if (leftOut.length > 0) console.log(`Left out, for this system has no ${leftOut.join(', ')}`);
  if (found.length === 0) return leftOut;
  const install = ['install', '-y', '--no-install-recommends', ...found];
  if (asRoot === null) {
    console.error(
      `Missing Debian packages. Install them with:\n  sudo apt-get ${install.join(' ')}`,
    );
    process.exit(1);
  }
  console.log(`Installing Debian packages: ${found.join(' ')}`);
  run(...asRoot, ...APT, '-qq', ...install);
  return leftOut;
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

/** A new system knows of no packages before its first update. */
const hasLists = () => readdirSync(LISTS).some(file => file.includes('_Packages'));

/** The words before a command that make it run as root, or null where it may not. */
function rootCommand() {
  if (process.getuid() === 0) return [];
  return spawnSync('sudo', ['-n', 'true']).status === 0 ? ['sudo', '-n'] : null;
}
