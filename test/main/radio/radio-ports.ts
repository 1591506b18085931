import {
  createRadioRequest,
  type RadioRequestPorts,
} from '../../../src/main/radio/requests/radio-request.ts';
import { DEFAULT_POLICY_SNAPSHOT } from '../../../src/main/web-safety/filter-policy.ts';
import type { PlayedInternet } from '../../support/played-internet.ts';

/** With what the parts of the radio ask a played internet, under a site filter that judges so. */
export function radioPorts(
  internet: PlayedInternet,
  evaluateUrl: RadioRequestPorts['siteFilter']['evaluateRadioUrl'] = () => 'allowed',
) {
  const siteFilter = {
    evaluateRadioUrl: evaluateUrl,
    getActiveFilterPolicySnapshot: () => DEFAULT_POLICY_SNAPSHOT,
  };
  return {
    request: createRadioRequest({ ...internet, siteFilter, userAgent: 'Kelvora/1.0' }),
    policy: { evaluateUrl, resolveHost: internet.ways.resolve },
  };
}
