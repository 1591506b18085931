import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { run } from './run.mjs';

/**
 * What the windows are made of: the browser engine, idle time, words and letters of all languages,
 * and what knows the program of a file.
 */
export const WINDOWS = [
  'python3-pyqt6.qtwebengine',
  'python3-pyqt6.qtwebchannel',
  'python3-pyqt6.qtpdf',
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
/** A keyboard and a tray for the virtual display, a true key store, and what tests compare with. */
export const TESTS = [
  'xdotool',
  'trayer',
  'dbus',
  'gnome-keyring',
  'openssl',
  'procps',
  'poppler-utils',
];

const APT = ['env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', '-o', 'DPkg::Lock::Timeout=300'];

/** Installs what is missing when it may, else ends this run with the command that does. */
export function installDebianPackages(names) {
  if (!existsSync('/usr/bin/dpkg')) return;
  const missing = names.filter(name => !isInstalled(name));
  if (missing.length === 0) return;
  const install = ['install', '-y', '--no-install-recommends', ...missing];
  const asRoot = rootCommand();
  if (asRoot === null) {
    console.error(
      `Missing Debian packages. Install them with:\n  sudo apt-get ${install.join(' ')}`,
    );
    process.exit(1);
  }
  console.log(`Installing Debian packages: ${missing.join(' ')}`);
  run(...asRoot, ...APT, '-qq', 'update');
  run(...asRoot, ...APT, '-qq', ...install);
}

function isInstalled(name) {
  return String(spawnSync('dpkg', ['-s', name]).stdout).includes('Status: install ok installed');
}

/** The words before a command that make it run as root, or null where it may not. */
function rootCommand() {
  if (process.getuid() === 0) return [];
  return spawnSync('sudo', ['-n', 'true']).status === 0 ? ['sudo', '-n'] : null;
}
