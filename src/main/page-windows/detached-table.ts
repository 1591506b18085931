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

export type DetachedTable = ReturnType<typeof detachedTable>;

export function detachedTable() {
  const entries = new Map<string, DetachedEntry>();
  const ofPage = (page: Page) =>
    [...entries.values()].find(({ window }) => window.page === page) ?? null;
  return Object.freeze({
    /** By the id that the page chose, the oldest first. */
    entries,
    ofPage,
    /** The page of such a window, which may call much of what the workspace's own page may. */
    isTrustedDetachedSender: (event: ChannelEvent) =>
      isOwnPage(ofPage(event.sender)?.window, event),
  });
}
