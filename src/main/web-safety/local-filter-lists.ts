import { getUnsafeUrlCategory } from './filter-lists.ts';
import { isLocalNetworkHost } from './network-hosts.ts';

/** As everywhere, and besides, no site may reach the computer's own network. */
export function getLocalUnsafeUrlCategory(address: URL): string | null {
  const { hostname } = address;
  return isLocalNetworkHost(hostname) || HOME_NETWORK_NAME.test(hostname)
    ? 'local-network'
    : getUnsafeUrlCategory(address);
}

const HOME_NETWORK_NAME = /(?:^|\.)home\.arpa\.?$/i;
