import type { Window } from '../../platform/windows.ts';
import { PIP_CHANNELS } from '../../shared/contracts/page-window-channels.ts';
import { isBoolean, type Read, readMembers } from '../../shared/strict-read.ts';
import type {
  PageModule,
  PageModuleGround,
} from '../local/shell-profile/desktop-shell/page-modules.ts';
import {
  furtherWindows,
  lengthOf,
  liveWindow,
  NAMED_ROUTE,
  pageAddress,
  WANTED_SIZE,
} from './further-windows.ts';

const MAX_PIP_WINDOWS = 5;
const MINIMUM = { width: 320, height: 240 };
const USUAL = { width: 480, height: 360 };
const FROM_EDGES = 24;

const OPTIONAL = { ...WANTED_SIZE, alwaysOnTop: isBoolean };
type Wanted = Read<typeof NAMED_ROUTE, typeof OPTIONAL>;

/** Small windows that stay in view while the person works in others. */
export function setupPipHandlers(ground: PageModuleGround): PageModule {
  const { desktop, isTrustedShellSender } = ground;
  const { application, channels } = desktop;
  const { platform } = application;
  const further = furtherWindows(ground);
  /** By the id that the page chose, the oldest first. */
  const windows = new Map<string, Window>();

  function makeRoom() {
    const [oldest] = windows;
    if (windows.size < MAX_PIP_WINDOWS || oldest === undefined) return;
    const [id, window] = oldest;
    windows.delete(id);
    liveWindow(window)?.close();
  }

  function open(wanted: Wanted) {
    const { id, route, title, alwaysOnTop = true } = wanted;
    const answer = Object.freeze({ id, created: true });
    const standing = liveWindow(windows.get(id));
    if (standing !== null) {
      standing.focus();
      return answer;
    }
    const url = pageAddress(route, PIP_CHANNELS.open);
    makeRoom();
    const width = lengthOf(wanted.width, MINIMUM.width, USUAL.width);
    const height = lengthOf(wanted.height, MINIMUM.height, USUAL.height);
    const area = further.workArea();
    const current = further.open(url, {
      x: area.x + area.width - width - FROM_EDGES,
      y: area.y + area.height - height - FROM_EDGES,
      width,
      height,
      minWidth: MINIMUM.width,
      minHeight: MINIMUM.height,
      maximizable: false,
      alwaysOnTop,
      title,
    });
    const { window } = current;
    if (alwaysOnTop) setFloatingWindowPinned(window, true, platform);
    further.followScale(current);
    windows.set(id, window);
    window.on('closed', () => {
      if (windows.get(id) === window) windows.delete(id);
      further.tellWorkspace(PIP_CHANNELS.closed, id);
    });
    return answer;
  }

  function closeAllPipWindows() {
    const all = [...windows.values()];
    windows.clear();
    for (const window of all) liveWindow(window)?.close();
  }

  function onNamed(channel: string, act: (window: Window, value: unknown) => void) {
    channels.on(channel, (event, id, value) => {
      const window = isTrustedShellSender(event) ? liveWindow(windows.get(String(id))) : null;
      if (window !== null) act(window, value);
    });
  }

  channels.handle(PIP_CHANNELS.open, async (event, options) => {
    further.requireShellSender(event, PIP_CHANNELS.open);
    const wanted = readMembers(options, NAMED_ROUTE, OPTIONAL);
    return wanted === null ? { id: null, created: false, error: 'Invalid options' } : open(wanted);
  });
  channels.handle(PIP_CHANNELS.list, async event =>
    isTrustedShellSender(event) ? [...windows.keys()] : [],
  );
  onNamed(PIP_CHANNELS.close, window => window.close());
  onNamed(PIP_CHANNELS.focus, window => window.focus());
  onNamed(PIP_CHANNELS.setAlwaysOnTop, (window, pinned) => {
    if (isBoolean(pinned)) setFloatingWindowPinned(window, pinned, platform);
  });

  return Object.freeze<PageModule>({
    name: 'picture-in-picture',
    closeWindows: closeAllPipWindows,
    dispose: closeAllPipWindows,
  });
}

/** Above all others; on a Mac also in every desktop space and over full screen. */
function setFloatingWindowPinned(window: Window, pinned: boolean, platform: NodeJS.Platform) {
  window.setAlwaysOnTop(pinned);
  if (platform === 'darwin') window.setOnAllSpaces(pinned);
}
