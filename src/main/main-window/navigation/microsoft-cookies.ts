import type { Sessions, StoredCookie } from '../../../platform/sessions.ts';
import { MICROSOFT_PARTITION } from '../../web-safety/browser-partitions.ts';
import { matchesDomainList } from '../../web-safety/domain-list.ts';
import { MICROSOFT_COOKIE_DOMAINS } from '../../web-safety/service-hosts.ts';

/**
 * The person signs in in a window of the default session: Microsoft's pages inside the workspace
 * find that done. What cannot be copied is left out.
 */
export async function syncMicrosoftCookies(
  sessions: Pick<Sessions, 'default' | 'fromPartition'>,
): Promise<void> {
  const all = await sessions.default.cookies.all().catch(() => []);
  const wanted = all.filter(({ domain }) =>
    matchesDomainList(bareDomain(domain), MICROSOFT_COOKIE_DOMAINS),
  );
  if (wanted.length === 0) return;
  const { cookies } = sessions.fromPartition(MICROSOFT_PARTITION);
  await Promise.allSettled(wanted.map(cookie => cookies.set(copyOf(cookie))));
}

function copyOf({ domain, ...cookie }: StoredCookie) {
  const url = `https://${bareDomain(domain)}${cookie.path}`;
  return domain.startsWith('.') ? { ...cookie, url, domain } : { ...cookie, url };
}

function bareDomain(domain: string): string {
  return domain.replace(/^\./, '');
}
