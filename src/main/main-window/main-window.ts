import { ERR_ABORTED } from '../../platform/page-loads.ts';
import type { Window } from '../../platform/windows.ts';
import { shell } from '../../shared/contracts/page-bridge/shell-families.ts';
import { windowControls } from '../../shared/contracts/page-bridge/window-families.ts';
import { listenerList } from '../../shared/listeners.ts';
import { type Clock, systemClock } from '../../shared/timers.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import type { ReadyWindow } from '../page-gate/doors/page-windows.ts';
import { PAGE_KINDS } from '../page-gate/page-kinds.ts';
import { onSimpleFullscreenChange } from '../utils/fullscreen-mode.ts';
import { isLocalPageUrl, WORKSPACE_PAGE } from '../utils/local-page.ts';
import { tellPage } from '../utils/tell-page.ts';
import { createEditorProtection, type EditorProtection } from '../work-guard/editor-protection.ts';
import type { Leave } from '../work-guard/leave.ts';
import { callAttention } from './call-attention.ts';
import { type CurrentWindow, currentWindow } from './current-window.ts';
import { displayRefit } from './display-refit.ts';
import { toggleFullscreen } from './full-screen.ts';
import { answerKeyChords } from './key-chords.ts';
import { type MainWindowLook, SHELL_WINDOW_PRE_PAINT_COLOUR } from './main-window-look.ts';
import { pageRecovery } from './page-recovery.ts';
import { tellPageItsSize } from './page-size.ts';
import { waitingDeliveries } from './waiting-deliveries.ts';
import { followMoves } from './window-moves.ts';
import { windowPlaces } from './window-places.ts';
import { type PageDelivery, tellPageNow, type WorkspacePage } from './workspace-page.ts';

export type MainWindowMaker = ReturnType<typeof createMainWindowMaker>;

export interface MainWindowPorts {
  readonly desktop: PageDesktop;
  readonly look: Pick<MainWindowLook, 'mainWindowLookOptions'>;
  readonly editorProtection?: EditorProtection | undefined;
  /** How large the person wants its page; null: as it is. */
  readonly zoom?: (() => number | null) | undefined;
  readonly clock?: Clock | undefined;
}

/** The one window of the open workspace; whoever has it made decides when it is seen. */
export function createMainWindowMaker({
  desktop,
  look,
  editorProtection = createEditorProtection(desktop),
  zoom = () => null,
  clock = systemClock,
}: MainWindowPorts) {
  const { application, displays } = desktop;
  const { platform } = application;
  const rebuilds = listenerList();
  const reloadsWanted = listenerList<[window: Window]>();
  const deliveries = waitingDeliveries();
  let mainWindow: Window | null = null;
  let mainWindowReady = false;
  let mainWindowGeneration = 0;
  let isLetGo = false;
  let ready: ReadyWindow | null = null;

  const native = () => (mainWindow?.isDestroyed() === false ? mainWindow : null);
  const getMainWindow = () => (isLetGo ? null : native());
  const isMainWindowReady = () => mainWindowReady && getMainWindow() !== null;

  function pageGoes() {
    mainWindowReady = false;
    rebuilds.tell();
  }

  function deliver(delivery: PageDelivery): boolean {
    const window = native();
    if (window !== null && isMainWindowReady()) {
      try {
        delivery.send(window.page);
        return true;
      } catch {
        // It waits for the next page.
      }
    }
    deliveries.add(delivery, window && mainWindowGeneration);
    return false;
  }

  const workspacePage = Object.freeze<WorkspacePage>({
    getMainWindow,
    isMainWindowReady,
    dispatchToRenderer: (news, ...value) =>
      deliver({ send: page => tellPage(page, news, ...value) }),
    deliver,
    onBeforeMainWindowRebuild: rebuilds.add,
    async toggleFullscreen() {
      const window = getMainWindow();
      // It may go while it changes.
      if (window !== null)
        await toggleFullscreen(window, { places, platform, clock }).catch(() => {});
    },
    setCallAttention: (isWanted: boolean) => callForAttention(getMainWindow(), isWanted),
  });

  const places = windowPlaces(desktop);
  const callForAttention = callAttention(application);
  const refit = displayRefit({ windows: () => [getMainWindow()], displays, platform, clock });
  const recovery = pageRecovery({
    appUrl: WORKSPACE_PAGE,
    resources: application.resources,
    editorProtection,
    beforeReload: pageGoes,
    clock,
  });
  onSimpleFullscreenChange((window, isOn) => {
    if (window === getMainWindow()) tellFullScreen(isOn);
  });

  function tellFullScreen(isOn: boolean) {
    tellPageNow({ getMainWindow }, shell.onFullScreenChange, isOn);
  }

  /** Whether the page stands, and what waits for it. */
  function followPage({ window, hearPage }: CurrentWindow, generation: number) {
    const { page } = window;
    /** The workspace's page has loaded wholly, and nothing has taken its place. */
    let stands = false;

    function tellWhetherItStands() {
      mainWindowReady = stands;
      if (stands) deliveries.sendAll(({ send }) => send(page));
    }

    hearPage('did-start-navigation', pageGoes);
    hearPage('did-navigate', () => {
      stands = false;
    });
    hearPage('did-finish-load', () => {
      // Every window begins with an empty page, and may show one that stands in for the workspace's.
      stands = isLocalPageUrl(page.url());
      tellWhetherItStands();
      if (stands) tellPageItsSize(workspacePage);
    });
    hearPage('did-fail-load', ({ errno }) => {
      // It stays, for what it went to was a file or led out of the workspace.
      if (errno === ERR_ABORTED) tellWhetherItStands();
    });
    hearPage('process-gone', () => {
      stands = false;
      tellWhetherItStands();
    });
    hearPage('console', (text, source, line) => {
      const isWanted = !application.packaged && text.startsWith('[DICTATION]');
      if (isWanted) console.log(`[Renderer] ${text}  (${source}:${line})`);
    });
    // Also of one that was let go, unless another has taken its place.
    window.on('closed', () => {
      if (window !== mainWindow) return;
      mainWindow = null;
      pageGoes();
      deliveries.dropOf(generation);
    });
  }

  function followWindow({ window, hear }: CurrentWindow) {
    const { onMaximizedChange } = windowControls;
    hear('maximize', () => workspacePage.dispatchToRenderer(onMaximizedChange, true));
    hear('unmaximize', () => workspacePage.dispatchToRenderer(onMaximizedChange, false));
    hear('enter-full-screen', () => tellFullScreen(true));
    hear('leave-full-screen', () => tellFullScreen(false));
    hear('focus', () => workspacePage.setCallAttention(false));
    hear('show', refit.shown);
    window.on('close', () => places.saveBounds(window));
  }

  const windowOptions = () => ({
    ...look.mainWindowLookOptions(),
    // Its page draws one, but for a Mac's, whose buttons stay where everybody looks for them.
    frame: platform === 'darwin',
    // It comes up where a card stood.
    backgroundColor: SHELL_WINDOW_PRE_PAINT_COLOUR,
    page: { rule: PAGE_KINDS.workspace, background: SHELL_WINDOW_PRE_PAINT_COLOUR },
  });

  function dropReady() {
    ready?.drop();
    ready = null;
  }

  function make(): Window {
    const made = ready;
    ready = null;
    return made?.take() ?? desktop.windows.create(windowOptions());
  }

  return Object.freeze({
    ...workspacePage,
    /** Makes what shows nothing yet of a workspace that may open soon; the answer throws it away. */
    getReady() {
      if (getMainWindow() === null) ready ??= desktop.windows.makeReady(windowOptions());
      return dropReady;
    },
    /** Hidden, while its page begins to load, in place of any before. Throws when none may be made. */
    create() {
      const before = getMainWindow();
      mainWindow = null;
      if (before !== null) {
        pageGoes();
        before.destroy();
      }
      deliveries.dropOf(null);
      mainWindowGeneration += 1;
      const window = make();
      mainWindow = window;
      isLetGo = false;
      // Before the page loads: nobody sees it jump.
      window.page.setZoom(zoom() ?? 1);
      const current = currentWindow(window, () => window === getMainWindow(), clock);
      followPage(current, mainWindowGeneration);
      followWindow(current);
      answerKeyChords(current, {
        platform,
        editorProtection,
        reload: () => reloadsWanted.tell(window),
      });
      followMoves(current, {
        displays,
        platform,
        page: workspacePage,
        onScaleChange: () => refit.refitSoon('scale-factor-move'),
      });
      recovery.watch(current);
      recovery.load(window);
      return window;
    },
    /** The person wants that, by a key. */
    onReloadWanted: reloadsWanted.add,
    /** Loads the workspace's page anew, unless a document would go with it. */
    reload(_: Leave) {
      const window = getMainWindow();
      if (window !== null) recovery.reloadMainContent(window);
    },
    /** The live window, one that closes included. */
    native,
    /** It closes: from now on there is no window of the workspace. */
    letGo() {
      dropReady();
      isLetGo = true;
      mainWindowReady = false;
    },
  });
}
