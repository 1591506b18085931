import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../../shared/identity.ts';

/** What the workspace's own window shows. */
export const WORKSPACE_PAGE = `${LOCAL_ORIGIN}${LOCAL_APPLICATION_IDENTITY.homePath}`;
/** To which its pages go once they are signed out. */
export const SIGNED_OUT_PAGE = `${LOCAL_ORIGIN}/sign-in`;

export function isLocalPageUrl(url: string): boolean {
  return localPage(url) !== null;
}

export function isSignedOutPage(url: string): boolean {
  return /^\/(?:sign-in|login)(?:\/|$)/.test(localPage(url)?.pathname.toLowerCase() ?? '');
}

function localPage(url: string): URL | null {
  const parsed = URL.canParse(url) ? new URL(url) : null;
  // By its origin alone, an attachment that the page shows (`blob:`) would be a page of the workspace.
  return parsed?.href.startsWith(`${LOCAL_ORIGIN}/`) ? parsed : null;
}
