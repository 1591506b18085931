import { isAbsolute, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Session } from '../../../platform/sessions.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { safely, succeeds } from '../../../shared/guarded.ts';
import { parseUrl } from '../../web-safety/addresses.ts';
import { isLocalNetworkHost } from '../../web-safety/network-hosts.ts';

/** What the workspace's own pages are granted. */
const LOCAL_PAGE_PERMISSIONS: readonly string[] = Object.freeze([
  'media',
  'display-capture',
  'clipboard-read',
  'clipboard-sanitized-write',
]);

/** The engine's own, with which it shows a PDF file. */
const PDF_VIEWER = 'mhjfbmdgcfjbbpaeojofohoefgiehjai';

interface PageSessionRules {
  /** Lets the developer tools load. */
  readonly development: boolean;
  /** The one file that it shows, in place of a workspace that cannot be had. */
  readonly offlinePage?: string | undefined;
  /** Without it the session checks no spelling. */
  readonly configureSpellCheck?: ((session: Session) => void) | undefined;
}

export function applyLocalPageSessionRules(session: Session, rules: PageSessionRules): void {
  const { configureSpellCheck } = rules;
  session.setRequestFilter(({ url }) => localPageRequestAllowed(url, rules));
  session.setPermissionHandler(
    ({ permission, requestingUrl }) =>
      parseUrl(requestingUrl)?.origin === LOCAL_ORIGIN &&
      LOCAL_PAGE_PERMISSIONS.includes(permission),
  );
  if (configureSpellCheck === undefined) session.setSpellingLanguages([]);
  else configureSpellCheck(session);
}

/**
 * Restricts the session of the pages that show the user's files. They may load only the parts of
 * the page itself, and the files for which `isShown` returns true. They get no permissions, such as
 * for the camera.
 */
export function applyFileSessionRules(
  session: Session,
  isShown: (fileId: string) => boolean,
): void {
  session.setRequestFilter(({ url, method }) => {
    if (!localPageRequestAllowed(url, { development: false })) return false;
    const { protocol, origin, pathname } = new URL(url);
    if (protocol !== 'https:') return !['wss:', 'vimra-radio:'].includes(protocol);
    if (origin !== LOCAL_ORIGIN || method !== 'GET') return false;
    const [, fileId] = KEPT_FILE.exec(pathname) ?? [];
    return fileId === undefined ? FILE_PAGE_PARTS.has(pathname) : isShown(fileId);
  });
  refuseEveryPermission(session);
  session.setSpellingLanguages([]);
}

/** The paths of the page that shows a file, its script and its styles. */
const FILE_PAGE_PARTS: ReadonlySet<string> = new Set(['/file', '/file.js', '/desktop.css']);
const KEPT_FILE = /^\/ws\/kept\/([^/]+)(?:\/|$)/;

export function localPageRequestAllowed(
  url: string,
  { development, offlinePage }: Pick<PageSessionRules, 'development' | 'offlinePage'>,
): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, username, password, port, hostname } = new URL(url);
  switch (protocol) {
    case 'file:':
      return offlinePage !== undefined && fileOf(url) === resolve(offlinePage);
    case 'data:':
    case 'blob:':
    case 'vimra-radio:':
      return true;
    case 'about:':
      return url === 'about:blank';
    case 'devtools:':
      return development;
    case 'chrome-extension:':
      return hostname === PDF_VIEWER;
    case 'chrome:':
      return hostname === 'resources';
    case 'https:':
    case 'wss:':
      if (username !== '' || password !== '') return false;
      return hostname === LOCAL_HOST ? port === '' : !isLocalNetworkHost(hostname);
    default:
      return false;
  }
}

interface ShellWindowSessionRules {
  readonly windowsDirectory: string;
  readonly development: boolean;
}

/** The shell's own windows load their files and nothing else, and save nothing. */
export function applyShellWindowSessionRules(
  session: Session,
  { windowsDirectory, development }: ShellWindowSessionRules,
): void {
  session.setRequestFilter(
    ({ url }) =>
      isShellWindowFile(url, windowsDirectory) || (development && url.startsWith('devtools://')),
  );
  refuseEveryPermission(session);
  session.on('download', event => event.preventDefault());
  session.setSpellingLanguages([]);
}

function isShellWindowFile(url: string, windowsDirectory: string): boolean {
  const file = /[?#]/.test(url) ? null : fileOf(url);
  if (file === null) return false;
  const inside = relative(resolve(windowsDirectory), file);
  return inside !== '' && !inside.startsWith('..') && !isAbsolute(inside);
}

/** Null for what names no file of this computer. */
function fileOf(url: string): string | null {
  return safely(() => resolve(fileURLToPath(url)), null);
}

export function refuseEveryPermission(session: Session): void {
  session.setPermissionHandler(() => false);
}

/** No proxy of the computer may see the private host; false when the setting failed. */
export function useNoProxy(session: Session): Promise<boolean> {
  return succeeds(session.setProxy('direct'));
}
