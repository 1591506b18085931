import type { Window } from '../../platform/windows.ts';
import type { PageCall } from '../../shared/contracts/page-bridge/page-call.ts';
import { smallWindows } from '../../shared/contracts/page-bridge/window-families.ts';
import { isBoolean } from '../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { showAndFocus } from '../utils/show-and-focus.ts';
import {
  type FurtherWindow,
  furtherWindows,
  liveWindow,
  pageAddress,
  sizeOf,
  WANTED_SIZE,
  type WantedWindow,
} from './further-windows.ts';
import type { GuardedWindows } from './guarded-windows.ts';

const MAX_PIP_WINDOWS = 5;
const MINIMUM = { width: 320, height: 240 };
const USUAL = { width: 480, height: 360 };
const FROM_EDGES = 24;

const OPTIONAL = { ...WANTED_SIZE, alwaysOnTop: isBoolean };

/** Small windows that stay in view while the person works in others. */
export function setupPipHandlers(ground: PageModuleGround, guarded: GuardedWindows): PageModule {
  const { application, channels } = ground.desktop;
  const { platform } = application;
  const further = furtherWindows(ground, guarded);
  /** By the id that the page chose, the oldest first. */
  const windows = new Map<string, FurtherWindow>();

  function makeRoom() {
    if (windows.size < MAX_PIP_WINDOWS) return;
    // One that holds work stays, and there is one more for a while.
    const spare = [...windows].find(([, { guard }]) => !guard.isArmed());
    if (spare === undefined) return;
    const [id, { guard }] = spare;
    windows.delete(id);
    guard.force();
  }

  function open(wanted: WantedWindow<typeof OPTIONAL>) {
    const { id, route, title, alwaysOnTop = true } = wanted;
    const answer = Object.freeze({ id, created: true });
    const standing = liveWindow(windows.get(id)?.window);
    if (standing !== null) {
      showAndFocus(standing);
      return answer;
    }
    const url = pageAddress(route, smallWindows.openPipWindow);
    makeRoom();
    const { width, height } = sizeOf(wanted, MINIMUM, USUAL);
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
    windows.set(id, current);
    window.on('closed', () => {
      if (windows.get(id) === current) windows.delete(id);
      further.tellWorkspace(smallWindows.onPipClosed, id);
    });
    return answer;
  }

  function closeAllPipWindows() {
    const all = [...windows.values()];
    windows.clear();
    for (const { guard } of all) guard.force();
  }

  function onNamed(
    call: PageCall<(id: string, value: never) => void, number>,
    act: (window: Window, value: unknown) => void,
  ) {
    channels.answer(call, (_, id, value) => {
      const window = liveWindow(windows.get(String(id))?.window);
      if (window !== null) act(window, value);
    });
  }

  further.answerNamed(smallWindows.openPipWindow, smallWindows.listPipWindows, {
    optional: OPTIONAL,
    open,
    standing: windows,
  });
  onNamed(smallWindows.closePipWindow, window => window.close());
  onNamed(smallWindows.focusPipWindow, showAndFocus);
  onNamed(smallWindows.setPipAlwaysOnTop, (window, pinned) => {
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
