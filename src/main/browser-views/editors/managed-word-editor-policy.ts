import {
  APP_SIGN_IN_PATH_PREFIX,
  APP_SIGN_IN_START_PATH,
  isSecurePage,
  plainAddress,
} from '../../sign-in-window/sign-in-addresses.ts';
import { isLocalHttpUrl, parseUrl } from '../../web-safety/addresses.ts';
import {
  MICROSOFT_ACCOUNT_SETUP_HOSTS,
  MICROSOFT_SIGN_IN_HOSTS,
  OFFICE_WEB_APPS_DOMAIN,
  SHAREPOINT_DOMAINS,
  WORD_CLOUD_HOST,
} from '../../web-safety/service-hosts.ts';

const WORD_AUTH_PATH_PREFIX = '/office-addin/word/auth-';
const WORD_AUTH_START_PATH = '/office-addin/word/auth-start';

/** Where a document lies that may be opened from there; null: none is. */
export function wordEditorSharePointOrigin(text: string): string | null {
  const address = plainAddress(text);
  if (address === null || !isSecurePage(address)) return null;
  const isSharePoint = SHAREPOINT_DOMAINS.some(domain => isBelow(address, domain));
  return isSharePoint ? address.origin : null;
}

/** Opens in Word for the web: the link that people send, the page around it, or its file's own address. */
export function isWordDocument(text: string): boolean {
  if (wordEditorSharePointOrigin(text) === null) return false;
  const { pathname, searchParams } = new URL(text);
  // Written in either case.
  const asked = new Map([...searchParams].map(([name, value]) => [name.toLowerCase(), value]));
  if (asked.get('download') === '1') return false;
  if (/^\/:w:\//i.test(pathname)) return true;
  const file = /\/(?:doc|wopiframe2?)\.aspx$/i.test(pathname)
    ? (asked.get('file') ?? asked.get('sourcedoc') ?? '')
    : asked.get('web') === '1' && pathname;
  return WORD_FILE.test(file || '');
}

/** A page that shows the document, or takes part in showing it. */
export function isWordServiceUrl(text: string, sharepointOrigin: string): boolean {
  const address = plainAddress(text);
  if (address === null) return false;
  if (address.origin === sharepointOrigin) return true;
  const isWord = isBelow(address, OFFICE_WEB_APPS_DOMAIN) || address.hostname === WORD_CLOUD_HOST;
  return isWord && isSecurePage(address);
}

/** Where documents are written in. Behind the site's name its own scripts may put anything. */
export function isWordSite(text: string): boolean {
  const site = parseUrl(text)?.origin ?? '';
  return isWordServiceUrl(site, wordEditorSharePointOrigin(site) ?? '');
}

/** Where the sign-in of a document may lead, once it has begun. */
export function isWordAuthNavigation(text: string, appUrl: string): boolean {
  const address = plainAddress(text);
  const app = parseUrl(appUrl);
  if (address === null || app === null) return false;
  if (address.origin === app.origin) return isAppPage(address) && isAppSignInPath(address.pathname);
  return isSecurePage(address) && SIGN_IN_AND_SETUP_HOSTS.includes(address.hostname);
}

/** Where it may begin. */
export function isWordAuthEntry(text: string, appUrl: string): boolean {
  const address = plainAddress(text);
  if (address === null || !isWordAuthNavigation(text, appUrl)) return false;
  return address.origin === parseUrl(appUrl)?.origin
    ? [APP_SIGN_IN_START_PATH, WORD_AUTH_START_PATH].includes(address.pathname)
    : MICROSOFT_SIGN_IN_HOSTS.includes(address.hostname);
}

export function canOpenWordAuthDialog({
  targetUrl,
  referrerUrl,
  editorUrl,
  appUrl,
  sharepointOrigin,
}: {
  readonly targetUrl: string;
  readonly referrerUrl: string;
  readonly editorUrl: string;
  readonly appUrl: string;
  readonly sharepointOrigin: string;
}): boolean {
  const belongs = (url: string) =>
    isWordServiceUrl(url, sharepointOrigin) || isWordAuthEntry(url, appUrl);
  const referrer = plainAddress(referrerUrl);
  const app = parseUrl(appUrl);
  if (referrer === null || app === null) return false;
  return (
    belongs(editorUrl) &&
    (referrer.origin === app.origin || belongs(referrerUrl)) &&
    isWordAuthTarget(targetUrl, appUrl)
  );
}

/** Such a dialog also opens empty, and is led on by the page that opened it. */
export function isWordAuthTarget(text: string, appUrl: string): boolean {
  return text === 'about:blank' || isWordAuthEntry(text, appUrl);
}

const WORD_FILE = /\.(?:doc[xm]?|dot[xm]?|odt|rtf)$/i;
const SIGN_IN_AND_SETUP_HOSTS = [...MICROSOFT_SIGN_IN_HOSTS, ...MICROSOFT_ACCOUNT_SETUP_HOSTS];

function isAppPage(address: URL): boolean {
  return address.protocol === 'https:' || isLocalHttpUrl(address);
}

function isAppSignInPath(path: string): boolean {
  return path.startsWith(APP_SIGN_IN_PATH_PREFIX) || path.startsWith(WORD_AUTH_PATH_PREFIX);
}

function isBelow({ hostname }: URL, domain: string): boolean {
  return hostname.endsWith(`.${domain}`);
}
