/*
 * Decides what becomes of an address that a page wants to open in a new window or go to by itself.
 * Both paths share isDiverted, which hands office addresses to their program, stops what cannot be
 * loaded and turns meeting launcher pages into the meeting itself. Safety and the word editors are
 * asked as well, and the first of them to claim an address ends the matter. The surrounding page
 * learns the outcome through record events, while a navigation is stopped with preventDefault.
 */
import type { NavigationEvent, Page, WantedWindow } from '../../../platform/pages.ts';
import { NO_PROGRAM, type SecurityEvent } from '../../../shared/contracts/managed-browser.ts';
import { isOfficeProtocolUri } from '../../outside-links/office-address.ts';
import type { OfficeLauncher } from '../../page-gate/doors/program-launches.ts';
import { parseUrl } from '../../web-safety/addresses.ts';
import { TEAMS_WEB_HOST } from '../../web-safety/service-hosts.ts';
import type { WordEditors } from '../editors/word-editors.ts';
import { loadableUrl } from '../loadable-url.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import type { SafetyDecisions } from './safety-decisions.ts';

/** Where the page of a view may go by itself. */
export type AddressRules = ReturnType<typeof addressRules>;

/**
 * The part that window requests and navigation events have in common, so that isDiverted can serve
 * both.
 */
type Wish = Pick<WantedWindow, 'url' | 'byPerson'>;

interface AddressRulePorts {
  readonly registry: Pick<ViewRegistry, 'sendRecordEvent'>;
  readonly safety: Pick<SafetyDecisions, 'sensitiveNavigationDecision'>;
  readonly officeLauncher: Pick<OfficeLauncher, 'launchOfficeUriFireAndForget'>;
  readonly editors: Pick<WordEditors, 'opensDocument' | 'wantsEditor'>;
}

const BLOCKED = { type: 'external-protocol-blocked', action: 'blocked' } as const;
const LAUNCHED = { type: 'external-protocol-launched', action: 'allowed' } as const;

export function addressRules({ registry, safety, officeLauncher, editors }: AddressRulePorts) {
  function tell(
    record: ViewRecord,
    { url, byPerson }: Wish,
    how: Pick<SecurityEvent, 'type' | 'action' | 'detail'>,
  ) {
    // Only the scheme is given as the reason: 'mailto:someone' is cut at its first colon to
    // 'mailto', and the colon is put back.
    const reason = `${url.split(':', 1)[0]}:`;
    registry.sendRecordEvent(record, { url, signal: 'protocol', reason, byPerson, ...how });
  }

  /** True: the address was for another program, or leads elsewhere, and nobody loads it. */
  function isDiverted(record: ViewRecord, wish: Wish): boolean {
    const { url } = wish;
    const isOffice = isOfficeProtocolUri(url);
    if (isOffice || loadableUrl(url) === null) {
      // Passed along for a launch that fails later, so one address can bring a launched event and
      // afterwards a blocked one.
      const tellFailure = () => tell(record, wish, { ...BLOCKED, detail: NO_PROGRAM });
      const isLaunched = isOffice && officeLauncher.launchOfficeUriFireAndForget(url, tellFailure);
      tell(record, wish, isLaunched ? LAUNCHED : BLOCKED);
      return true;
    }
    return tryRedirectTeamsLauncher(record.view.page, url);
  }

  return Object.freeze({
    /** It never gets a window: the page around it is told, and shows the address as it sees fit. */
    wantsWindow(record: ViewRecord, wanted: WantedWindow) {
      const { url, byPerson, isBehind } = wanted;
      // The order counts: an address for another program must not reach the checks below, and a
      // refusal by safety must come before an editor can open the document. The safety decision
      // sends its own event, so nothing more is told here.
      if (isDiverted(record, wanted)) return;
      if (safety.sensitiveNavigationDecision(record, url, byPerson) !== null) return;
      if (editors.opensDocument(record, wanted)) return;
      // Its opener could not write into it, and it would stay empty.
      if (url === 'about:blank') return tell(record, wanted, BLOCKED);
      registry.sendRecordEvent(record, {
        ...{ type: 'new-window', url, partition: record.partition },
        ...(isBehind && { isBehind }),
      });
    },
    wantsToGo(record: ViewRecord, event: NavigationEvent) {
      const { url, isMainFrame } = event;
      // An address that cannot be loaded skips the safety check and is left to isDiverted, which
      // reports it and answers true, so the navigation is still stopped.
      const refusal =
        loadableUrl(url) === null ? null : safety.sensitiveNavigationDecision(record, url);
      if (refusal !== null) {
        event.preventDefault();
        // A refused frame inside the page is stopped too, but the view itself has not failed to go
        // anywhere, so no failure is reported for it.
        if (isMainFrame) registry.sendRecordEvent(record, refusedNavigation(refusal, url));
      } else if (isDiverted(record, event)) event.preventDefault();
      else if (isMainFrame && editors.wantsEditor(record, event)) event.preventDefault();
    },
    isSentOn(record: ViewRecord, event: NavigationEvent) {
      if (event.isMainFrame && editors.wantsEditor(record, event)) event.preventDefault();
    },
  });
}

/** How the page around a view hears that it did not go to an address. */
export function refusedNavigation(
  { reason, signal }: NonNullable<ReturnType<SafetyDecisions['sensitiveNavigationDecision']>>,
  url: string,
) {
  return {
    type: 'failed',
    errorCode: -2,
    errorDescription: reason,
    securityError: signal,
    url,
  } as const;
}

/** The page that would start the meeting's program only offers what the view can show itself. */
function tryRedirectTeamsLauncher(page: Page, url: string): boolean {
  const address = parseUrl(url);
  if (address?.hostname !== TEAMS_WEB_HOST) return false;
  if (!address.pathname.startsWith('/dl/launcher/')) return false;
  const path = address.searchParams.get('url') ?? '';
  // The path must start with exactly one slash. Otherwise '//other' would count as a path that
  // looks like a host, and '.other' would lengthen the host name it is joined to below.
  if (!/^\/(?![/\\])/.test(path)) return false;
  const meeting = parseUrl(`https://${TEAMS_WEB_HOST}${path}`);
  // Compares host, not hostname, so an address with a port of its own does not match either.
  if (meeting?.host !== TEAMS_WEB_HOST) return false;
  // The load is not waited for: the caller needs its answer at once to stop the original
  // navigation.
  page.load(meeting.href).catch(() => {});
  return true;
}
