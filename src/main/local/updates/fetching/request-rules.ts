import { isFeedAddress, type UpdateFeed } from '../feed/feed-addresses.ts';

const UPDATER_USER_AGENT = 'Kelvora-Local-Updater';

/** The updater reads from its feed and asks nothing of anybody else. */
export function updaterRequestAllowed(
  feed: UpdateFeed,
  { url, method = 'GET' }: { readonly url: string; readonly method?: string },
): boolean {
  return ['GET', 'HEAD'].includes(method.toUpperCase()) && isFeedAddress(feed, url);
}

/** Nothing in a request tells one person's computer from another's. */
export function scrubbedRequestHeaders(
  headers: Readonly<Record<string, string>>,
): Readonly<Record<string, string>> {
  const kept = Object.entries(headers).filter(([name]) =>
    UPDATER_ALLOWED_HEADERS.includes(name.toLowerCase()),
  );
  return { ...Object.fromEntries(kept), 'User-Agent': UPDATER_USER_AGENT };
}

const UPDATER_ALLOWED_HEADERS = [
  'accept',
  'range',
  'host',
  'connection',
  'accept-encoding',
  'cache-control',
  'pragma',
];
