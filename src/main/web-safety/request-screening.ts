import type { RequestFacts, RequestFilter } from '../../platform/sessions.ts';
import { analyzePaymentUrl, analyzeSuspiciousUrl } from './browser-security.ts';
import { rewriteToSafeSearchUrl } from './search-engines.ts';
import type { SiteFilter } from './site-filter.ts';

export type ScreeningRules = Pick<SiteFilter, 'evaluateUrl' | 'getActiveFilterPolicySnapshot'>;

/** What becomes of a request to a site, before it is sent. */
export function screenFilterRequest(
  { url: asked, type }: Pick<RequestFacts, 'url' | 'type'>,
  { evaluateUrl, getActiveFilterPolicySnapshot }: ScreeningRules,
): ReturnType<RequestFilter> {
  // A WebSocket is judged like any other request to its site.
  const url = asked.replace(/^ws/i, 'http');
  const { enabled, paymentPolicy } = getActiveFilterPolicySnapshot();
  if (evaluateUrl(url) === 'blocked') return false;
  if (analyzeSuspiciousUrl(url).action === 'block') return false;
  if (analyzePaymentUrl(url, paymentPolicy).action === 'block') return false;
  const safe = enabled && type !== 'other' ? rewriteToSafeSearchUrl(url) : null;
  return safe === null || { redirect: safe };
}
