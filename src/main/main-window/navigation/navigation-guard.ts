import type { Page } from '../../../platform/pages.ts';
import type { Sessions, StoredCookie } from '../../../platform/sessions.ts';
import type { Window } from '../../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { type OpenContent, shell } from '../../../shared/contracts/page-bridge/shell-families.ts';
import { isOfficeProtocolUri } from '../../outside-links/office-address.ts';
import { externalAddressKind } from '../../outside-links/outside-address.ts';
import type { OfficeLauncher } from '../../page-gate/doors/program-launches.ts';
import { startsInteractiveSignIn } from '../../sign-in-window/sign-in-addresses.ts';
import type { SignInWindows } from '../../sign-in-window/sign-in-window.ts';
import { isLocalPageUrl, SIGNED_OUT_PAGE, WORKSPACE_PAGE } from '../../utils/local-page.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import { parseWebUrl } from '../../web-safety/addresses.ts';
import { MICROSOFT_PARTITION } from '../../web-safety/browser-partitions.ts';
import { matchesDomainList } from '../../web-safety/domain-list.ts';
import { MICROSOFT_COOKIE_DOMAINS } from '../../web-safety/service-hosts.ts';
import type { EditorProtection } from '../../work-guard/editor-protection.ts';
import { tellPageNow, type WorkspacePage } from '../workspace-page.ts';
import { contentFor } from './content-panels.ts';

interface NavigationGuardPorts {
  readonly sessions: Pick<Sessions, 'default' | 'fromPartition'>;
  readonly officeLauncher: Pick<OfficeLauncher, 'launchOfficeUriFireAndForget'>;
  readonly signInWindows: SignInWindows;
  readonly editorProtection: Pick<EditorProtection, 'blockManagedEditorHostReload'>;
  /** Asks the person before their mail or phone program gets it. */
  readonly openMailOrPhone: (page: Page, address: string) => void;
}

/**
 * Opens what leads out of the workspace's windows: documents in Office, sign-ins in a window of their own,
 * and all else in the workspace's page, as a tab of its Browser.
 */
export function createNavigationGuard({
  sessions,
  officeLauncher,
  signInWindows,
  editorProtection,
  openMailOrPhone,
}: NavigationGuardPorts) {
  const syncMicrosoftCookies = microsoftCookieSync(sessions);
  /**
   * Decides what the links in a page open. `page` is either the window's own page or a page that
   * shows a file in a view above it.
   */
  return (
    window: Window,
    { getMainWindow }: Pick<WorkspacePage, 'getMainWindow'>,
    page: Page = window.page,
  ): void => {
    const isBlocked = editorProtection.blockManagedEditorHostReload;
    const isFile = page !== window.page;

    function openElsewhere(url: string) {
      if (isOfficeProtocolUri(url)) officeLauncher.launchOfficeUriFireAndForget(url);
      else if (externalAddressKind(url) !== null) openMailOrPhone(window.page, url);
      else if (parseWebUrl(url) !== null) showInWorkspace(contentFor(url));
    }

    function showInWorkspace(content: OpenContent) {
      tellPageNow({ getMainWindow }, shell.onOpenContent, content);
      const main = getMainWindow();
      // An address of the workspace's own may name nothing that it shows.
      if (main !== null && main !== window && content.container !== 'panel') showAndFocus(main);
    }

    /** Above the workspace's own window, whichever asked: that goes on once the person has signed in. */
    function beginSignIn(startUrl: string) {
      const parent = getMainWindow();
      if (parent === null || isBlocked(parent)) return;
      const onFinish = () => getMainWindow() === parent && goOn(parent);
      signInWindows.openSignInWindow({ parent, startUrl, onFinish });
    }

    /** Whatever the sign-in came back with: the pages on its way may be anybody's. */
    function goOn(main: Window) {
      void syncMicrosoftCookies({ afterSignIn: true });
      if (isBlocked(main)) return;
      main.page.load(WORKSPACE_PAGE).catch(() => {});
      if (main.isVisible()) main.focus();
    }

    page.on('will-navigate', event => {
      // Only the user may open a link in a file. Otherwise a hostile file could send out data as
      // part of an address.
      if (isFile && (!event.byPerson || isLocalPageUrl(event.url))) event.preventDefault();
      // The workspace's pages open this address by a script. A link to it must be in a PDF file,
      // and would lock the workspace.
      if (event.url === SIGNED_OUT_PAGE && (event.byLink || isBlocked(window)))
        event.preventDefault();
    });
    page.on('led-elsewhere', ({ url }) => {
      if (startsInteractiveSignIn(url, LOCAL_ORIGIN)) beginSignIn(url);
      else if (externalAddressKind(url) === null) openElsewhere(url);
    });
    // The engine asks nobody about a mail address in a PDF file. Like any other, it is said not to have loaded.
    page.on('did-fail-load', ({ url, byPerson }) => {
      if (externalAddressKind(url) !== null && (byPerson || !isFile)) openElsewhere(url);
    });
    page.on('will-redirect', event => {
      const { url, isMainFrame } = event;
      if (isMainFrame || isLocalPageUrl(url)) return;
      // A page inside the workspace may renew its sign-in where nobody sees it.
      if (contentFor(url).container === 'auth-overlay') return;
      event.preventDefault();
      openElsewhere(url);
    });
    page.on('will-frame-navigate', event => {
      if (event.isMainFrame || !isOfficeProtocolUri(event.url)) return;
      event.preventDefault();
      if (event.byPerson || !isFile) openElsewhere(event.url);
    });
    page.on('wanted-window', ({ url }) => openElsewhere(url));
    page.on('did-finish-load', () => void syncMicrosoftCookies());
  };
}

/**
 * The person signs in in a window of the default session: Microsoft's pages inside the workspace
 * find that done. What cannot be copied is left out.
 */
function microsoftCookieSync(sessions: Pick<Sessions, 'default' | 'fromPartition'>) {
  let copied: ReadonlySet<string> = new Set();

  /** Only what has changed, so that whoever signs out inside the workspace stays signed out. */
  return async function syncMicrosoftCookies({ afterSignIn = false } = {}): Promise<void> {
    const all = await sessions.default.cookies.all().catch(() => null);
    if (all === null) return;
    const wanted = new Map(
      all
        .filter(({ domain }) => matchesDomainList(bareDomain(domain), MICROSOFT_COOKIE_DOMAINS))
        .map(cookie => [JSON.stringify(cookie), cookie]),
    );
    const known = afterSignIn ? new Set() : copied;
    copied = new Set(wanted.keys());
    for (const [text, cookie] of wanted) {
      if (known.has(text)) continue;
      const { cookies } = sessions.fromPartition(MICROSOFT_PARTITION);
      cookies.set(copyOf(cookie)).catch(() => {});
    }
  };
}

function copyOf({ domain, ...cookie }: StoredCookie) {
  const url = `https://${bareDomain(domain)}${cookie.path}`;
  return domain.startsWith('.') ? { ...cookie, url, domain } : { ...cookie, url };
}

function bareDomain(domain: string): string {
  return domain.replace(/^\./, '');
}
