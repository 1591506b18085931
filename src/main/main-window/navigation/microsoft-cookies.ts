import type { Sessions, StoredCookie } from '../../../platform/sessions.ts';
import { MICROSOFT_PARTITION } from '../../web-safety/browser-partitions.ts';
import { matchesDomainList } from '../../web-safety/domain-list.ts';
import { MICROSOFT_COOKIE_DOMAINS } from '../../web-safety/service-hosts.ts';

/**
 * The person signs in in a window of the default session: Microsoft's pages inside the workspace
 * find that done. What cannot be copied is left out.
 */
export function microsoftCookieSync(sessions: Pick<Sessions, 'default' | 'fromPartition'>) {
  let copied: ReadonlySet<string> = new Set();

  /** Only what has changed, so that whoever signs out inside the workspace stays signed out. */
  return async function syncMicrosoftCookies({ afterSignIn = false } = {}): Promise<void> {
    const all = await sessions.default.cookies.all().catch(() => null);
    if (all === null) return;
    const wanted = new Map(
      all
        .filter(({ domain }) => matchesDomainList(bareDomain(domain), MICROSOFT_COOKIE_DOMAINS))
        .map(cookie => [JSON.stringify(cookie), cookie]),
    );
    const known = afterSignIn ? new Set() : copied;
    copied = new Set(wanted.keys());
    for (const [text, cookie] of wanted) {
      if (known.has(text)) continue;
      const { cookies } = sessions.fromPartition(MICROSOFT_PARTITION);
      cookies.set(copyOf(cookie)).catch(() => {});
    }
  };
}

function copyOf({ domain, ...cookie }: StoredCookie) {
  const url = `https://${bareDomain(domain)}${cookie.path}`;
  return domain.startsWith('.') ? { ...cookie, url, domain } : { ...cookie, url };
}

function bareDomain(domain: string): string {
  return domain.replace(/^\./, '');
}
