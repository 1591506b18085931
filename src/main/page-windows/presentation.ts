/*
 * Shows a workspace route in a frameless window that covers one display, and keeps the open ones
 * in a set that starting, stopping, unplugging and shutdown all work through. A window joins the
 * set once opened and leaves it only on its 'closed' event, so one that refuses to close is still
 * counted. Ordinary endings ask with close(); ending the module goes through the guard's force().
 */
import type { Display } from '../../platform/displays.ts';
import type { Window } from '../../platform/windows.ts';
import { presentation as calls } from '../../shared/contracts/page-bridge/window-families.ts';
import { readMembers, whole } from '../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { localBuildTimeValue } from '../utils/build-names.ts';
import { enterBorderlessFullscreen } from '../utils/fullscreen-mode.ts';
import { isOwnPage } from '../utils/own-page.ts';
import type { CloseGuard } from './close-guard.ts';
import { furtherWindows, pageAddress, ROUTE } from './further-windows.ts';
import type { GuardedWindows } from './guarded-windows.ts';

const OPTIONAL = { displayId: whole(Number.MIN_SAFE_INTEGER) };

interface Presentation {
  readonly window: Window;
  readonly guard: CloseGuard;
  readonly displayId: number;
}

/** One page of the workspace fills a display, such as a projector, while the person works on. */
export function setupPresentationHandlers(
  ground: PageModuleGround,
  guarded: GuardedWindows,
): PageModule {
  const { desktop, workspacePage } = ground;
  const { application, channels, displays } = desktop;
  const { platform } = application;
  const further = furtherWindows(ground, guarded);
  /** One at a time; beside it may stay what still holds work, if the person wants that. */
  const presentations = new Set<Presentation>();

  function closePresentations() {
    for (const { window } of presentations) window.close();
  }

  function start(route: string, { id: displayId, bounds }: Display) {
    // Worked out before the running presentation is asked to close, so an address that throws
    // leaves that one on screen.
    const url = pageAddress(route, calls.startPresentation);
    closePresentations();
    const { window, guard } = further.open(url, {
      ...bounds,
      frame: false,
      backgroundColor: '#000000',
      title: localBuildTimeValue('DESKTOP_APP_NAME'),
    });
    enterBorderlessFullscreen(window, platform);
    // A listener that ran earlier may have prevented the close. The window then stays and must
    // keep covering its display, so simple full screen is left only when the close goes ahead.
    window.on('close', ({ defaultPrevented: stays }) => {
      if (platform === 'darwin' && !stays) window.setSimpleFullScreen(false);
    });
    const presentation = { window, guard, displayId };
    presentations.add(presentation);
    window.on('closed', () => {
      presentations.delete(presentation);
      further.tellWorkspace(calls.onPresentationClosed);
    });
  }

  // It would cover the display on which the person works.
  displays.on('changed', () => {
    const there = new Set(displays.all().map(({ id }) => id));
    // A Set may lose entries while it is iterated, so a window that goes at once does not upset
    // the loop.
    for (const { window, displayId } of presentations) {
      if (!there.has(displayId)) window.close();
    }
  });

  channels.answer(calls.startPresentation, (_, options) => {
    const wanted = readMembers(options, ROUTE, OPTIONAL);
    if (wanted === null) return { started: false, error: 'Invalid options' };
    const { route, displayId } = wanted;
    // A missing displayId, or one whose display has been unplugged since the page read the list,
    // falls back to the primary display.
    start(route, displays.all().find(({ id }) => id === displayId) ?? displays.primary());
    return { started: true };
  });
  channels.answer(calls.stopPresentation, event => {
    const windows = [workspacePage.getMainWindow(), ...[...presentations].map(one => one.window)];
    // The main window and the presentations themselves may stop it; a request from elsewhere is
    // ignored without an answer.
    if (windows.some(window => isOwnPage(window, event))) closePresentations();
  });
  channels.answer(calls.listDisplays, () =>
    displays.all().map(({ workArea: _, ...display }) => display),
  );

  function endPresentations() {
    for (const { guard } of presentations) guard.force();
  }

  return Object.freeze<PageModule>({
    name: 'presentation',
    closeWindows: endPresentations,
    dispose: endPresentations,
  });
}
