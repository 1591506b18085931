import type { ScreenRequest } from '../../../platform/screen-sharing.ts';
import { parseUrl } from '../../web-safety/addresses.ts';
import { matchesDomainList } from '../../web-safety/domain-list.ts';
import { SCREEN_SHARING_DOMAINS } from '../../web-safety/service-hosts.ts';

type Asked = Pick<ScreenRequest, 'requestingUrl' | 'userGesture'>;

/** A meeting from outside, which the person has just asked to share the screen. */
export function isManagedDisplayMediaRequestAllowed({
  requestingUrl,
  userGesture,
}: Asked): boolean {
  const asking = parseUrl(requestingUrl);
  return (
    userGesture &&
    asking?.protocol === 'https:' &&
    matchesDomainList(asking.hostname, SCREEN_SHARING_DOMAINS)
  );
}

/** The program's own page, of this origin. */
export function isTrustedShellDisplayMediaRequestAllowed(
  { requestingUrl, userGesture }: Asked,
  ownOrigin: string,
): boolean {
  return userGesture && parseUrl(requestingUrl)?.origin === ownOrigin;
}

/**
 * Whether who asked still stands there. The engine names no frame: only one of the page's own
 * origin can be told from a foreign one.
 */
export function isRequestCurrent({ page, requestingUrl }: ScreenRequest): boolean {
  const asking = parseUrl(requestingUrl)?.origin;
  return (
    !page.isDestroyed() &&
    !page.isCrashed() &&
    asking !== undefined &&
    asking !== 'null' &&
    asking === parseUrl(page.url())?.origin
  );
}
