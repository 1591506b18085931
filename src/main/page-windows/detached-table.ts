import type { ChannelEvent } from '../../platform/channels.ts';
import type { Page } from '../../platform/pages.ts';
import type { Window } from '../../platform/windows.ts';
import { isOwnPage } from '../utils/own-page.ts';
import type { CloseGuard } from './close-guard.ts';

/** A panel of the workspace's page that stands in a window of its own. */
export interface DetachedEntry {
  readonly window: Window;
  readonly title: string;
  /** What the workspace's page wants back with the panel. */
  readonly panelMeta: unknown;
  readonly guard: CloseGuard;
}

export interface DetachedTable {
  /** By the id that the page chose, the oldest first. */
  readonly entries: Map<string, DetachedEntry>;
  ofPage(page: Page): DetachedEntry | null;
  /** The page of such a window, which may call much of what the workspace's own page may. */
  readonly isTrustedDetachedSender: (event: ChannelEvent) => boolean;
}

export function detachedTable(): DetachedTable {
  const entries = new Map<string, DetachedEntry>();
  const live = () => [...entries.values()].filter(({ window }) => !window.isDestroyed());
  const ofPage = (page: Page) => live().find(({ window }) => window.page === page) ?? null;
  return Object.freeze<DetachedTable>({
    entries,
    ofPage,
    isTrustedDetachedSender: event => isOwnPage(ofPage(event.sender)?.window, event),
  });
}
