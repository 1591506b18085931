import { text } from '../../../../shared/strict-read.ts';
import type { UpdateChannel } from '../signed/update-manifest.ts';
import { LocalUpdateError } from '../update-error.ts';

/** The one address from which updates come. */
export interface UpdateFeed {
  readonly origin: string;
}

/** All of the feed lies below it. */
export const FEED_PATH_PREFIX = '/kelvora-local/v1/';

export function parseFeedOrigin(value: unknown): UpdateFeed {
  if (!isShort(value) || !URL.canParse(value)) throw refused('origin');
  const { origin, protocol } = new URL(value);
  if (origin !== value) throw refused('origin');
  if (protocol !== 'https:') throw refused('scheme');
  return Object.freeze({ origin });
}

/** The current manifest, where no freshness statement names it. */
export function manifestUrl(feed: UpdateFeed, channel: UpdateChannel): string {
  return channelUrl(feed, channel, 'manifest');
}

export function timestampUrl(feed: UpdateFeed, channel: UpdateChannel): string {
  return channelUrl(feed, channel, 'timestamp');
}

export function manifestByDigestUrl(
  feed: UpdateFeed,
  channel: UpdateChannel,
  sha256: string,
): string {
  if (!/^[0-9a-f]{64}$/.test(sha256)) throw refused('digest');
  return channelUrl(feed, channel, `manifests/${sha256}`);
}

/** The address of an update file, whose path must lead there exactly as it is written. */
export function fileUrl(feed: UpdateFeed, path: string): string {
  const wanted = FEED_PATH_PREFIX + path;
  const address = URL.canParse(wanted, feed.origin) ? new URL(wanted, feed.origin) : null;
  if (address?.pathname !== wanted || !isFeedAddress(feed, address.href)) throw refused('path');
  return address.href;
}

/** Whether the updater may ask this address at all. */
export function isFeedAddress(feed: UpdateFeed, address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { origin, pathname, username, password, search, hash } = new URL(address);
  return (
    origin === feed.origin &&
    pathname.startsWith(FEED_PATH_PREFIX) &&
    username + password + search + hash === ''
  );
}

const isShort = text(200);

function channelUrl({ origin }: UpdateFeed, channel: UpdateChannel, document: string): string {
  return `${origin}${FEED_PATH_PREFIX}channels/${channel}/${document}.json`;
}

function refused(detail: string): LocalUpdateError {
  return new LocalUpdateError('LOCAL_UPDATE_ADDRESS_REFUSED', detail);
}
