import { isLocalHttpUrl, isWebUrl, parseUrl, parseWebUrl } from '../web-safety/addresses.ts';

/** The workspace's own path that begins a sign-in, and all those that belong to one. */
export const APP_SIGN_IN_START_PATH = '/api/auth/login';
export const APP_SIGN_IN_PATH_PREFIX = '/api/auth/';

const MAX_LENGTH = 16_384;
/** Microsoft's longest. More would not fit behind the title of the smallest window. */
const MOST_HOST = 32;
/** Else the sign after it stands at the other end of the name in a Hebrew title. */
const LEFT_TO_RIGHT = '\u200e';
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const DISGUISING = /[\s\\\u0000-\u001f\u007f-\u009f]/;

/** Whether the person is to sign in there, for which a window of its own opens. */
export function startsInteractiveSignIn(raw: string, appUrl: string): boolean {
  const address = plainAddress(raw);
  const app = parseWebUrl(appUrl);
  if (address === null || app === null) return false;
  return (
    address.origin === app.origin &&
    address.pathname === APP_SIGN_IN_START_PATH &&
    address.searchParams.get('silent') !== '1'
  );
}

/** `finish`: the sign-in has come back to the workspace. */
export function classifySignInWindowNavigation(
  raw: string,
  appUrl: string,
): 'continue' | 'finish' | 'refuse' {
  const address = plainAddress(raw);
  const app = parseWebUrl(appUrl);
  if (address === null || app === null) return 'refuse';
  if (isWebUrl(address) && address.origin === app.origin) {
    return address.pathname.startsWith(APP_SIGN_IN_PATH_PREFIX) ? 'continue' : 'finish';
  }
  const isDevelopment = isLocalHttpUrl(app) && isLocalHttpUrl(address);
  return isSecurePage(address) || isDevelopment ? 'continue' : 'refuse';
}

/** What a sign-in page opens in a window of its own goes to the person's browser. */
export function signInPopupOpensInBrowser(raw: string, appUrl: string): boolean {
  const address = plainAddress(raw);
  const app = parseWebUrl(appUrl);
  if (address === null || app === null) return false;
  return isSecurePage(address) && address.origin !== app.origin;
}

/** For a window that shows nothing but the page there. Whose a site is, the end of its name says. */
export function signInWindowTitle(label: string, raw: string): string {
  const host = parseWebUrl(raw)?.host;
  if (host === undefined) return label;
  const end = host.length > MOST_HOST ? `${LEFT_TO_RIGHT}…${host.slice(-MOST_HOST)}` : host;
  return `${label} — ${end}`;
}

/** For the log: a path or query may hold what opens the account. */
export function describeSignInAddress(raw: string): string {
  const address = plainAddress(raw);
  if (address === null) return 'an unreadable address';
  return isWebUrl(address)
    ? `${address.protocol}//${address.host}`
    : `a ${address.protocol} address`;
}

/** An address that is what it seems to be: without a name or password in it, or signs that hide its end. */
export function plainAddress(raw: string): URL | null {
  if (raw.length > MAX_LENGTH || DISGUISING.test(raw)) return null;
  const address = parseUrl(raw);
  return address?.username === '' && address.password === '' ? address : null;
}

/** Https, at the port that it always has. */
export function isSecurePage({ protocol, port }: URL): boolean {
  return protocol === 'https:' && port === '';
}
