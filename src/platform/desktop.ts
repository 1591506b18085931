/*
 * Builds the parts of the desktop around one host and hands them out as a single frozen object.
 * The order of building matters: the application comes first, then sessions, pages and windows,
 * each taking what stands before it. Where an earlier part needs a later one, it gets a function
 * that looks it up when called. Host faults are written to the console, and the key store is
 * settled only when first used, unless the caller brings one.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { systemClock } from '../shared/timers.ts';
import { createAccent } from './accent.ts';
import { type Application, createApplication, type ProgramFacts } from './application.ts';
import { createChannels } from './channels.ts';
import { createClipboard } from './clipboard.ts';
import { createDeviceAccess } from './device-access.ts';
import { createDialogs } from './dialogs.ts';
import { createDisplays } from './displays.ts';
import { watchDownloads } from './downloads.ts';
import type { Host } from './host.ts';
import { developmentKeyStore, type KeyStore, systemKeyStore } from './key-store.ts';
import { createLoginItems } from './login-items.ts';
import { memory } from './memory.ts';
import { createMenus } from './menus.ts';
import { createNetwork, type Network } from './network/network.ts';
import { createSessionProxy } from './network/session-proxy.ts';
import { createNotifications } from './notifications.ts';
import { createOutside } from './outside.ts';
import { createPages } from './pages.ts';
import { createPresence } from './presence.ts';
import { programs } from './programs.ts';
import { createSessions } from './sessions.ts';
import { createTrays } from './trays.ts';
import { createViews } from './views.ts';
import { createWindows, type WindowKeeper } from './windows.ts';

/** All that the program asks of the computer's desktop. */
export type Desktop = ReturnType<typeof createDesktop>;

interface DesktopPorts {
  readonly host: Host;
  readonly facts: ProgramFacts;
  readonly clock?: typeof systemClock;
  readonly endProcess?: (code: number) => void;
  readonly keyStore?: KeyStore;
  readonly network?: Network;
}

/**
 * The default network is made from `host` and `clock`, so both must come before it in this
 * pattern; defaults are worked out from left to right.
 */
export function createDesktop({
  host,
  facts,
  clock = systemClock,
  endProcess = process.exit,
  keyStore,
  network = createNetwork({ host, clock }),
}: DesktopPorts) {
  const outside = createOutside(host);
  const proxy = createSessionProxy(network);
  const { application, allWindowsClosed } = createApplication({
    host,
    facts,
    openProxy: proxy.open,
    // `windows` is declared further down and itself needs `allWindowsClosed` from this call. The
    // function breaks that circle, but calling it before `createWindows` has returned would throw
    // a ReferenceError.
    windows: () => windows,
    endProcess,
  });
  const sessions = createSessions({
    host,
    network,
    proxy,
    // Asked for when called, so the folder is not fixed while the desktop is being built.
    folder: () => application.folder('sessionData'),
    now: clock.now,
  });
  const pages = createPages({ host, sessions });
  const windows: WindowKeeper = createWindows({ host, pages, onLastClosed: allWindowsClosed });
  const menus = createMenus(host);
  const dialogs = createDialogs(host);
  host.on('fault', ({ text }) => console.error(`The window host: ${text}`));
  watchDownloads({
    host,
    sessions,
    pages,
    // Null stands for a cancelled dialog, whatever path came with it.
    async chooseFile(options, signal) {
      const { canceled, filePath } = await dialogs.showSaveDialog({ ...options, signal });
      return canceled ? null : filePath;
    },
  });
  return Object.freeze({
    application,
    windows: windows.windows,
    pages: pages.pages,
    views: createViews(host, pages),
    sessions: sessions.sessions,
    channels: createChannels({
      host,
      pages,
      dragWindowOf: windows.dragWindowOf,
    }),
    dialogs,
    menus: menus.menus,
    trays: createTrays(host, menus),
    notifications: createNotifications(host),
    clipboard: createClipboard(host),
    displays: createDisplays(host),
    accent: createAccent(host),
    deviceAccess: createDeviceAccess(host),
    presence: createPresence(host, clock),
    loginItems: createLoginItems(host),
    programs,
    memory,
    keyStore: keyStore ?? chosenKeyStore(application),
    outside,
    network,
  });
}

/** Chosen at its first use, when the profile is known; a development key that exists stays in use. */
function chosenKeyStore(application: Application): KeyStore {
  let chosen: KeyStore | null = null;
  function choose(): KeyStore {
    const system = systemKeyStore(application.name());
    if (application.packaged) return system;
    const file = join(application.folder('userData'), 'development.key');
    // The file is looked for first: if it exists, it wins even when the system store is available.
    // Without a file, an unpackaged program uses the system store only if its status is
    // `available`.
    const needsFile = existsSync(file) || system.status() !== 'available';
    return needsFile ? developmentKeyStore(file) : system;
  }
  const store = () => {
    // Kept for the life of the process, so sealing and opening go to the same store even if the
    // status changes in between. If choosing throws, nothing is kept and the next use tries again.
    chosen ??= choose();
    return chosen;
  };
  return Object.freeze({
    // A getter, since a plain member would make the choice while the desktop is still being built.
    get kind() {
      return store().kind;
    },
    status: () => store().status(),
    seal: (text: string) => store().seal(text),
    open: (sealed: Uint8Array) => store().open(sealed),
  });
}
