import type { ChannelEvent } from '../../platform/channels.ts';
import type { Window } from '../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';

/** A panel of the workspace's page that stands in a window of its own. */
export interface DetachedEntry {
  readonly window: Window;
}

export interface DetachedTable {
  /** By the id that the page chose, the oldest first. */
  readonly entries: Map<string, DetachedEntry>;
  /** The page of such a window, which may call much of what the workspace's own page may. */
  readonly isTrustedDetachedSender: (event: ChannelEvent) => boolean;
}

export function detachedTable(): DetachedTable {
  const entries = new Map<string, DetachedEntry>();
  return Object.freeze<DetachedTable>({
    entries,
    isTrustedDetachedSender: ({ sender, senderFrame }) =>
      senderFrame.top &&
      senderFrame.origin === LOCAL_ORIGIN &&
      [...entries.values()].some(({ window }) => !window.isDestroyed() && window.page === sender),
  });
}
