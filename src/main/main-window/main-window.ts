import type { ChannelEvent } from '../../platform/channels.ts';
import type { NavigationEvent } from '../../platform/pages.ts';
import type { Session } from '../../platform/sessions.ts';
import type { Window } from '../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../local/configuration/identity.ts';
import type { PageDesktop } from '../local/shell-profile/doors/page-desktop.ts';
import type { MainWindowLook } from '../local/shell-profile/main-window-look.ts';
import { isLocalPageUrl } from '../local/windows/local-page-watch.ts';

const WORKSPACE_PAGE = `${LOCAL_ORIGIN}${LOCAL_APPLICATION_IDENTITY.homePath}`;
/** The workspace's own ground, so that nothing flashes before its page paints. */
const PRE_PAINT_COLOUR = '#F5F2EC';

/** Makes the window of the open workspace; whoever asks for it decides when it is seen. */
export interface MainWindowMaker {
  /** Hidden, while its page begins to load. Throws when no window may be made. */
  create(): Window;
  /** Loads the workspace's page anew. */
  reload(window: Window): void;
  /** Its page sets its own zoom soon after it has loaded, and would be seen to jump before that. */
  readonly takesItsSize: boolean;
}

export function createMainWindowMaker({
  desktop,
  look,
  pageSession,
}: {
  readonly desktop: Pick<PageDesktop, 'windows'>;
  readonly look: MainWindowLook;
  readonly pageSession: Session;
}): MainWindowMaker {
  // A failure is told by the page's own event.
  const load = ({ page }: Window) => void page.load(WORKSPACE_PAGE).catch(() => {});
  return Object.freeze<MainWindowMaker>({
    create() {
      const window = desktop.windows.create({
        ...look.mainWindowLookOptions(),
        show: false,
        backgroundColor: PRE_PAINT_COLOUR,
        page: { session: pageSession, background: PRE_PAINT_COLOUR },
      });
      window.page.on('will-navigate', stayInside);
      window.page.on('will-redirect', stayInside);
      load(window);
      return window;
    },
    reload: load,
    takesItsSize: false,
  });
}

/** Whether the workspace's own page speaks, and no frame inside it. */
export function isTrustedShellSender(
  mainWindow: Window | null,
  { sender, senderFrame }: ChannelEvent,
): boolean {
  return sender === mainWindow?.page && senderFrame.top && senderFrame.origin === LOCAL_ORIGIN;
}

function stayInside(event: NavigationEvent): void {
  if (event.isMainFrame && !isLocalPageUrl(event.url)) event.preventDefault();
}
