import type { ChannelEvent } from '../../platform/channels.ts';
import type { NavigationEvent } from '../../platform/pages.ts';
import type { Session } from '../../platform/sessions.ts';
import type { Window } from '../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import { listenerList } from '../../shared/listeners.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../local/configuration/identity.ts';
import type { PageDesktop } from '../local/shell-profile/doors/page-desktop.ts';
import type { MainWindowLook } from '../local/shell-profile/main-window-look.ts';
import { isLocalPageUrl } from '../local/windows/local-page-watch.ts';
import type { EditorProtection } from '../work-guard/editor-protection.ts';
import { waitingDeliveries } from './waiting-deliveries.ts';
import type { PageDelivery, WorkspacePage } from './workspace-page.ts';

const WORKSPACE_PAGE = `${LOCAL_ORIGIN}${LOCAL_APPLICATION_IDENTITY.homePath}`;
/** The workspace's own ground, so that nothing flashes before its page paints. */
const PRE_PAINT_COLOUR = '#F5F2EC';

/** The one window of the open workspace; whoever has it made decides when it is seen. */
export interface MainWindowMaker extends WorkspacePage {
  /** Hidden, while its page begins to load, in place of any before. Throws when none may be made. */
  create(): Window;
  /** Loads the workspace's page anew. */
  reload(): void;
  /** The live window, one that closes included. */
  native(): Window | null;
  /** It closes: from now on there is no window of the workspace. */
  letGo(): void;
  /** Its page sets its own zoom soon after it has loaded, and would be seen to jump before that. */
  readonly takesItsSize: boolean;
}

export interface MainWindowPorts {
  readonly desktop: Pick<PageDesktop, 'windows'>;
  readonly look: Pick<MainWindowLook, 'mainWindowLookOptions'>;
  readonly pageSession: Session;
  /** Without it there are no documents to protect. */
  readonly editorProtection?: EditorProtection | undefined;
  /** Without it the window never leaves the workspace's pages. */
  readonly guardNavigation?: NavigationGuard | undefined;
}

/** Installs where the workspace's pages may lead their window, before the first of them loads. */
export type NavigationGuard = (window: Window, workspacePage: WorkspacePage) => void;

export function createMainWindowMaker({
  desktop,
  look,
  pageSession,
  guardNavigation = stayInside,
}: MainWindowPorts): MainWindowMaker {
  const rebuilds = listenerList();
  const deliveries = waitingDeliveries();
  let mainWindow: Window | null = null;
  let mainWindowReady = false;
  let mainWindowGeneration = 0;
  let isLetGo = false;

  const native = () => (mainWindow?.isDestroyed() === false ? mainWindow : null);
  const getMainWindow = () => (isLetGo ? null : native());
  const isMainWindowReady = () => mainWindowReady && getMainWindow() !== null;

  function load({ page }: Window) {
    // A failure is told by the page's own event.
    page.load(WORKSPACE_PAGE).catch(() => {});
  }

  function pageGoes() {
    mainWindowReady = false;
    rebuilds.tell();
  }

  /** What a window tells after another has taken its place is nobody's business any more. */
  function watch(window: Window, generation: number) {
    const ifCurrent = (run: () => void) => () => {
      if (window === mainWindow) run();
    };
    const { page } = window;
    page.on('did-start-navigation', ifCurrent(pageGoes));
    page.on(
      'did-finish-load',
      ifCurrent(() => {
        // Every window begins with an empty page.
        if (isLetGo || !isLocalPageUrl(page.url())) return;
        mainWindowReady = true;
        deliveries.sendAll(({ send }) => send(page));
      }),
    );
    page.on(
      'process-gone',
      ifCurrent(() => {
        mainWindowReady = false;
      }),
    );
    window.on(
      'closed',
      ifCurrent(() => {
        mainWindow = null;
        pageGoes();
        deliveries.dropOf(generation);
      }),
    );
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

  const maker = Object.freeze<MainWindowMaker>({
    create() {
      const before = getMainWindow();
      mainWindow = null;
      if (before !== null) {
        pageGoes();
        before.destroy();
      }
      deliveries.dropOf(null);
      mainWindowGeneration += 1;
      const window = desktop.windows.create({
        ...look.mainWindowLookOptions(),
        show: false,
        backgroundColor: PRE_PAINT_COLOUR,
        page: { session: pageSession, background: PRE_PAINT_COLOUR },
      });
      mainWindow = window;
      isLetGo = false;
      watch(window, mainWindowGeneration);
      guardNavigation(window, maker);
      load(window);
      return window;
    },
    reload() {
      const window = getMainWindow();
      if (window !== null) load(window);
    },
    native,
    letGo() {
      isLetGo = true;
      mainWindowReady = false;
    },
    takesItsSize: false,

    getMainWindow,
    isMainWindowReady,
    dispatchToRenderer: (channel, ...values) =>
      deliver({ send: page => page.send(channel, ...values) }),
    deliver,
    onBeforeMainWindowRebuild: rebuilds.add,
  });
  return maker;
}

/** Whether the workspace's own page speaks, and no frame inside it. */
export function isTrustedShellSender(
  mainWindow: Window | null,
  { sender, senderFrame }: ChannelEvent,
): boolean {
  return sender === mainWindow?.page && senderFrame.top && senderFrame.origin === LOCAL_ORIGIN;
}

function stayInside({ page }: Window): void {
  const judge = (event: NavigationEvent) => {
    if (event.isMainFrame && !isLocalPageUrl(event.url)) event.preventDefault();
  };
  page.on('will-navigate', judge);
  page.on('will-redirect', judge);
}
