/*
 * Reads a page's address, title and history state afresh for the view's events.
 */
import type { Page } from '../../../platform/pages.ts';

export function whereabouts(page: Page) {
  return { url: page.url(), title: page.title(), ...historyState(page) };
}

export function historyState(page: Page) {
  return { canGoBack: page.canGoBack(), canGoForward: page.canGoForward() };
}
