import type { Page } from '../../platform/pages.ts';
import type { PermissionRequest, Session, Sessions } from '../../platform/sessions.ts';
import type { PermissionEvent } from '../../shared/contracts/managed-browser.ts';
import { safely } from '../../shared/guarded.ts';
import type { SystemConsent } from '../devices/media/system-consent.ts';
import { parseUrl, parseWebUrl } from '../web-safety/addresses.ts';
import { MEETING_PARTITION } from '../web-safety/browser-partitions.ts';
import { matchesDomainList } from '../web-safety/domain-list.ts';
import { MEDIA_PERMISSION_DOMAINS } from '../web-safety/service-hosts.ts';

/** What pages from outside may ask of the computer, and how their servers are judged. */
export type ManagedSessionSecurity = ReturnType<typeof createManagedSessionSecurity>;

type PermissionListener = (decision: PermissionDecision) => void;

/** One for every answered request. */
export interface PermissionDecision extends Required<Omit<PermissionEvent, 'type'>> {
  readonly page: Page;
  readonly granted: boolean;
  readonly action: 'allowed' | 'blocked';
  readonly eventType: PermissionEvent['type'];
  readonly signal: 'permission';
  readonly reason: string;
}

export function createManagedSessionSecurity({
  sessions,
  systemConsent = async () => true,
}: {
  readonly sessions: Pick<Sessions, 'fromPartition'>;
  /** What a page would be granted, the computer itself may still refuse. */
  readonly systemConsent?: SystemConsent | undefined;
}) {
  const secured = new Map<Session, Set<PermissionListener>>();

  function secure(session: Session): Set<PermissionListener> {
    const listeners = new Set<PermissionListener>();
    // No exception that somebody made before holds for these pages.
    session.setCertificateJudge(null);
    const sharesScreens = session.partition === MEETING_PARTITION;
    session.setPermissionHandler(async request => {
      const canHave = request.permission !== 'display-capture' || sharesScreens;
      const isAllowed = canHave && safely(() => shouldAllowPermissionRequest(request), false);
      const granted = await (isAllowed ? systemConsent(request) : false);
      // The computer's own refusal is told by a box.
      const isMissed = !isAllowed && request.byPerson === true;
      const decision = decisionOn(request, granted, isMissed);
      for (const tell of listeners) safely(() => tell(decision), undefined);
      return granted;
    });
    secured.set(session, listeners);
    return listeners;
  }

  return Object.freeze({
    /** Before a partition has a page; whoever comes later is only added to its listeners. */
    installManagedSessionSecurity(partition: string, listener?: PermissionListener) {
      try {
        const session = sessions.fromPartition(partition);
        const listeners = secured.get(session) ?? secure(session);
        if (listener) listeners.add(listener);
        return { success: true } as const;
      } catch (error) {
        const failed = 'Managed session security hook install failed';
        return {
          success: false,
          error: error instanceof Error ? error.message : failed,
        } as const;
      }
    },
  });
}

/**
 * Camera, microphone and screen, for secure pages of a few services. The screen is for the page
 * itself: the engine names no frame, only its origin.
 */
export function shouldAllowPermissionRequest({
  page,
  permission,
  requestingUrl,
  mediaTypes,
}: Pick<PermissionRequest, 'permission' | 'requestingUrl' | 'mediaTypes'> & {
  readonly page: Pick<Page, 'url'>;
}): boolean {
  const asking = parseUrl(requestingUrl);
  if (asking?.protocol !== 'https:') return false;
  if (!matchesDomainList(asking.hostname, MEDIA_PERMISSION_DOMAINS)) return false;
  if (permission === 'media') return mediaTypes.length > 0;
  return permission === 'display-capture' && asking.origin === parseUrl(page.url())?.origin;
}

function decisionOn(
  { page, permission, requestingUrl }: PermissionRequest,
  granted: boolean,
  isMissed: boolean,
): PermissionDecision {
  return Object.freeze({
    isMissed,
    page,
    permission,
    granted,
    ...(granted
      ? { status: 'allowed', action: 'allowed', eventType: 'permission-allowed' }
      : { status: 'denied', action: 'blocked', eventType: 'permission-denied' }),
    signal: 'permission',
    reason: permission,
    url: getPermissionTelemetryUrl(page.url(), requestingUrl),
  } as const);
}

/** The page's whole address tells more than an origin, unless a frame of another site asks. */
export function getPermissionTelemetryUrl(pageUrl: string, requestingUrl: string): string | null {
  const page = parseWebUrl(pageUrl);
  const asking = parseWebUrl(requestingUrl);
  if (page !== null && (asking === null || asking.hostname === page.hostname)) return pageUrl;
  return asking === null ? null : requestingUrl;
}
