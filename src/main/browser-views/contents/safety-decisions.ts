/*
 * Judges addresses by two analyses, one for suspicion and one for payment, and tells the page
 * around the view. Before a navigation only a finding that blocks counts; after it, each finding
 * is reported.
 */
import { analyzePaymentUrl, analyzeSuspiciousUrl } from '../../web-safety/browser-security.ts';
import type { SiteFilter } from '../../web-safety/site-filter.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

/** What the page around a view is told of addresses that deceive, and of those where people pay. */
export type SafetyDecisions = ReturnType<typeof safetyDecisions>;

interface SafetyPorts {
  readonly registry: Pick<ViewRegistry, 'sendRecordEvent'>;
  readonly siteFilter: Pick<SiteFilter, 'getActiveFilterPolicySnapshot'>;
}

export function safetyDecisions({ registry, siteFilter }: SafetyPorts) {
  function findings(url: string) {
    // Read anew for each address, so a changed policy holds from the next check on.
    const { paymentPolicy } = siteFilter.getActiveFilterPolicySnapshot();
    const { suspicious, ...suspicion } = analyzeSuspiciousUrl(url);
    const { isPaymentFlow, ...payment } = analyzePaymentUrl(url, paymentPolicy);
    return [
      ...(suspicious
        ? [{ what: 'suspicious-url', signal: 'security', ...suspicion } as const]
        : []),
      ...(isPaymentFlow ? [{ what: 'payment-flow', signal: 'payment', ...payment } as const] : []),
    ];
  }

  return Object.freeze({
    /** Before a view goes to an address; null: it may. */
    sensitiveNavigationDecision(record: ViewRecord, url: string, byPerson = false) {
      // Suspicion is listed first, so when both findings block, it is the one reported and
      // returned.
      const found = findings(url).find(({ action }) => action === 'block');
      if (found === undefined) return null;
      const { what, ...facts } = found;
      // The facts are spread first, so that their action 'block' gives way to the event's
      // 'blocked'.
      registry.sendRecordEvent(record, {
        ...facts,
        type: `${what}-blocked`,
        url,
        action: 'blocked',
        byPerson,
      });
      return { reason: facts.reason, signal: facts.signal };
    },
    /** Once it is there. */
    reportSensitiveNavigation(record: ViewRecord, url: string) {
      for (const { what, ...facts } of findings(url)) {
        // A suspicious address is always reported as monitored. A payment address is so only under
        // the action 'monitor', and otherwise becomes 'payment-flow-allowed'.
        const isWatched = what === 'suspicious-url' || facts.action === 'monitor';
        const type = isWatched ? (`${what}-monitored` as const) : 'payment-flow-allowed';
        registry.sendRecordEvent(record, { ...facts, type, url, action: 'allowed' });
      }
    },
  });
}
