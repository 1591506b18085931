import type { Desktop } from '../../../platform/desktop.ts';
import type { EmbeddedView } from '../../../platform/views.ts';
import type { Window } from '../../../platform/windows.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { listenerList } from '../../../shared/listeners.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import {
  createInternetMark,
  type InternetMark,
  nodeInternetMarkDeps,
} from '../../utils/internet-mark.ts';
import type { PageGate } from '../page-gate.ts';
import type { SettingsStores } from '../settings-stores.ts';
import { type Callers, createPageChannels, type PageChannels } from './page-channels.ts';
import { createPageClipboard } from './page-clipboard.ts';
import { createPageDialogs } from './page-dialogs.ts';
import {
  createPageWindows,
  type KnownPage,
  type OtherWindowMade,
  type PageWindowMade,
  type PageWindowPorts,
  type PageWindows,
} from './page-windows.ts';
import { createPageOutside } from './program-launches.ts';

const KEEPS_GATE: unique symbol = Symbol('keeps the page gate');
/**
 * A door that only this file opens: the desktop's own does not pass for it. Take it whole, as in
 * `Pick<PageDesktop, 'channels'>`: a few of its members alone no longer tell where they come from.
 */
type Gated<Door> = Door & { readonly [KEEPS_GATE]: true };

interface WindowsMade {
  /** Those that can show the workspace; whoever hears of a hidden one shows it later. */
  onPageWindow(listener: (window: Window, made: PageWindowMade) => void): () => void;
  onOtherWindow(listener: (window: Window, made: OtherWindowMade) => void): () => void;
}

type DoorName = 'dialogs' | 'clipboard' | 'outside';

/**
 * The desktop of everything that faces a page: what a page may cause keeps the page gate, and what
 * seals the workspace's keys is not there.
 */
export type PageDesktop = Omit<
  Desktop,
  DoorName | 'windows' | 'views' | 'channels' | 'keyStore'
> & {
  readonly [Name in DoorName]: Gated<Desktop[Name]>;
} & {
  readonly windows: Gated<PageWindows>;
  readonly views: { create(page: KnownPage): EmbeddedView };
  readonly channels: Gated<PageChannels>;
  /** The small settings of whatever faces a page. */
  readonly stores: SettingsStores;
  /** The person's own, in which every menu and box beside a page speaks. */
  readonly language: () => InterfaceLanguage;
  /** Makes the computer treat a file that left the workspace as any download. */
  readonly markAsDownload: InternetMark;
  /** Told of every window made here, in the very step that makes it. */
  readonly made: WindowsMade;
  /** A variable of the computer, as it is now. */
  readonly variable: (name: RunTimeName) => string | undefined;
};

/** The only variables that what faces a page may read. */
type RunTimeName =
  // Where the person's own scanning program is installed.
  | 'LOCALAPPDATA'
  | 'PATH'
  | 'ProgramFiles'
  | 'ProgramFiles(x86)'
  | 'USERPROFILE'
  // Where Windows keeps PowerShell: no search of the path may decide that.
  | 'SystemRoot'
  // The switch of a test, which an installed program ignores.
  | 'DESKTOP_E2E_DISABLE_IDLE_LOCK'
  | 'DESKTOP_E2E_AUTH_STATE_PATH'
  | 'DESKTOP_E2E_USER_DATA_DIR';

export interface PageDesktopPorts extends Pick<PageWindowPorts, 'pageBridgeScript' | 'log'> {
  readonly desktop: Desktop;
  readonly gate: PageGate;
  readonly callers: Callers;
  readonly stores: SettingsStores;
  readonly language: () => InterfaceLanguage;
  readonly clock?: Clock | undefined;
}

export function createPageDesktop(ports: PageDesktopPorts): PageDesktop {
  const { gate, callers, stores, language, clock = systemClock } = ports;
  const { keyStore, ...desktop } = ports.desktop;
  // A line that cannot be written must change no answer.
  const log: Log = line => safely(() => ports.log(line), undefined);
  const { application: app, channels, clipboard, dialogs, outside, programs } = desktop;
  const pageWindows = listenerList<[Window, PageWindowMade]>();
  const otherWindows = listenerList<[Window, OtherWindowMade]>();
  return Object.freeze<PageDesktop>({
    ...desktop,
    windows: gated(
      createPageWindows({
        ...ports,
        log,
        windows: desktop.windows,
        sessions: desktop.sessions,
        onPageWindow: pageWindows.tell,
        onOtherWindow: otherWindows.tell,
      }),
    ),
    made: Object.freeze({ onPageWindow: pageWindows.add, onOtherWindow: otherWindows.add }),
    channels: gated(createPageChannels({ channels, gate, callers, log })),
    dialogs: gated(createPageDialogs({ dialogs, gate, clock, log })),
    clipboard: gated(createPageClipboard({ clipboard, gate })),
    outside: gated(createPageOutside({ outside, gate })),
    stores,
    language,
    markAsDownload: createInternetMark(nodeInternetMarkDeps(programs, app.platform)),
    variable: name =>
      app.packaged && name.startsWith('DESKTOP_E2E_') ? undefined : process.env[name],
  });
}

function gated<Door extends object>(door: Door): Gated<Door> {
  return Object.freeze({ ...door, [KEEPS_GATE]: true as const });
}
