import type { OpenContent } from '../../../shared/contracts/page-bridge/shell-families.ts';
import { isLocalPageUrl } from '../../utils/local-page.ts';
import { parseUrl } from '../../web-safety/addresses.ts';
import { MICROSOFT_PARTITION } from '../../web-safety/browser-partitions.ts';
import { matchesDomainList } from '../../web-safety/domain-list.ts';
import {
  MICROSOFT_DOMAINS,
  OAUTH_DOMAINS,
  OFFICE_DOMAIN,
  SHAREPOINT_DOMAIN,
} from '../../web-safety/service-hosts.ts';

/** In what the workspace's page is to show an address that doesn't belong into its own place. */
export function contentFor(url: string): OpenContent {
  if (isLocalPageUrl(url)) return { url, container: 'panel' };
  const address = parseUrl(url);
  if (address === null) return { url, container: 'browser-panel' };
  if (isOAuthUrl(address)) return { url, container: 'auth-overlay' };
  if (!matchesDomainList(address.hostname, MICROSOFT_DOMAINS)) {
    return { url, container: 'browser-panel' };
  }
  const container = isSharePointDocUrl(address) ? 'document-viewer' : 'browser-panel';
  return { url, container, partition: MICROSOFT_PARTITION };
}

function isOAuthUrl({ protocol, hostname }: URL): boolean {
  return protocol === 'https:' && matchesDomainList(hostname, OAUTH_DOMAINS);
}

const DOCUMENT_HOSTS = [`*.${SHAREPOINT_DOMAIN}`, `*.${OFFICE_DOMAIN}`];
const DOCUMENT_PATH = /\/:[bwxpo]:\/|\/doc\.aspx|\/wopiframe|\/previewaspx/i;

/** A document in the page of its editor or viewer, and not a place that lists documents. */
function isSharePointDocUrl({ hostname, pathname, search }: URL): boolean {
  if (!matchesDomainList(hostname, DOCUMENT_HOSTS)) return false;
  const isListed = /\/allitems\.aspx/i.test(pathname) && search.includes('id=');
  return isListed || DOCUMENT_PATH.test(pathname);
}
