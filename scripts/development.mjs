import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { connect } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { delimiter, dirname, join, resolve } from 'node:path';
import { BUILD, SERVICES } from './build.mjs';
import { ROOT } from './run.mjs';

const LAYOUT = new URL('../src/main/local/configuration/installed-layout.json', import.meta.url);

/** What a development run is started with, once all that a sign-in speaks with runs beside it. */
export async function developmentRun({ hasScreen, playsWeb }) {
  const profile = developmentProfile();
  const picture = join(profile, 'screen.png');
  const services = await openServices(profile);
  if (services === null) {
    console.log('Kelvora is open already and comes forward, as it was built and started before.');
    console.log('To see a change, or to start it with "web", quit it by its menu first.');
    if (existsSync(picture)) console.log(`What it shows: ${picture}`);
    return { args: [configOption(profile)], environment: {}, picture: null, async close() {} };
  }
  rmSync(picture, { force: true });
  const browser = hasBrowser(hasScreen) ? null : playedBrowser();
  const { account, microsoftOrigin, providers, web } = services;
  console.log(`The account service takes commands at ${account.serviceOrigin}/development`);
  console.log(
    `The providers of mailboxes and drives take theirs at ${providers.origin}/development`,
  );
  if (playsWeb) console.log('The Browser finds the played web alone: begin at start.example');
  return {
    args: await developmentArguments(profile, account),
    environment: {
      KELVORA_MICROSOFT_ORIGIN: microsoftOrigin,
      KELVORA_PROVIDERS: JSON.stringify(providers.settings),
      // The account service has a word for Windows and macOS only.
      KELVORA_REGISTER_AS: process.platform === 'darwin' ? 'macos' : 'windows',
      // The scanning program is played where there is none for the person's own system.
      ...(process.platform === 'linux' && {
        ProgramFiles: join(ROOT, 'development/scanning-program'),
      }),
      ...(playsWeb && { https_proxy: web.proxy, KELVORA_WEB_KEY: web.pin }),
      ...(browser && { BROWSER: browser }),
    },
    /** Where a screen in memory is shown; nothing is on that of a run which only brings another forward. */
    picture,
    async close() {
      if (browser) rmSync(dirname(browser), { recursive: true });
      await services.close();
    },
  };
}

/** Whether this profile has a run already, which a further one only brings forward. */
export function isRunning(profile = developmentProfile()) {
  return new Promise(resolve => {
    const socket = connect(portOf(profile), '127.0.0.1');
    socket.on('error', () => resolve(false));
    socket.on('connect', () => {
      socket.destroy();
      resolve(true);
    });
  });
}

/** Its own profile beside an installed program's. */
export async function developmentArguments(
  profile,
  account = { serviceOrigin: `http://127.0.0.1:${portOf(profile)}` },
) {
  const layout = JSON.parse(readFileSync(LAYOUT, 'utf8'));
  const config = {
    format: 'kelvora-local-dev-config/1',
    profile: { userData: profile, logs: join(profile, 'logs') },
    layout: Object.fromEntries(
      Object.entries(layout).map(([part, path]) => [part, join(BUILD, 'local', path)]),
    ),
    account,
    allowLoopbackHttp: true,
    language: null,
  };
  mkdirSync(profile, { recursive: true });
  writeFileSync(configFile(profile), JSON.stringify(config, null, 2));
  return [configOption(profile)];
}

/** Null: another run of this profile has them. Their port can't tell, which anybody here may take. */
async function openServices(profile) {
  const { openDevelopmentServices, takeLockFile } = await import(SERVICES);
  const folder = join(profile, 'development-services');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const letGo = takeLockFile(join(folder, 'lock'));
  if (letGo === null) return null;
  const port = portOf(profile);
  const services = await openDevelopmentServices({ port, folder }).catch(error => {
    if (error.code !== 'EADDRINUSE') throw error;
    console.error(`Another program holds port ${port}, which the account service needs.`);
    process.exit(1);
  });
  return {
    ...services,
    async close() {
      await services.close();
      letGo();
    },
  };
}

const configFile = profile => join(profile, 'development.json');
const configOption = profile => `--kelvora-local-dev-config=${configFile(profile)}`;

/** A workspace stays bound to its service's address, and two profiles may run side by side. */
function portOf(profile) {
  return 20_000 + (createHash('sha256').update(profile).digest().readUInt16BE() % 10_000);
}

function developmentProfile() {
  const base = resolve(homedir(), process.env.XDG_CONFIG_HOME || '.config');
  return join(base, 'Kelvora', 'vimra-local-dev');
}

/** Debian's name for the one in use, and those that are often installed past it. */
const BROWSERS = ['x-www-browser', 'firefox', 'google-chrome', 'chromium', 'chromium-browser'];

/** The person's own opens on the person's own screen only. */
function hasBrowser(hasScreen) {
  if (process.platform !== 'linux' || process.env.BROWSER) return true;
  if (!hasScreen) return false;
  const folders = (process.env.PATH ?? '').split(delimiter);
  return BROWSERS.some(name => folders.some(folder => existsSync(join(folder, name))));
}

/** Opened by a link, since whatever opens a browser cuts its path at a space. */
function playedBrowser() {
  const link = join(mkdtempSync(join(tmpdir(), 'kelvora-browser-')), 'sign-in-window');
  symlinkSync(join(ROOT, 'development/sign-in-window.py'), link);
  return link;
}
