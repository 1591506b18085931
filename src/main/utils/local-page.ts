import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';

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
