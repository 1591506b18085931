import type { Page } from '../../platform/pages.ts';
import { together } from '../../shared/queues.ts';

/** Told when what a page shows begins to go, whatever takes it away; answers the removal. */
export function onDocumentEnd(page: Page, ended: () => void): () => void {
  return together([
    page.on('did-start-navigation', ended),
    page.on('process-gone', ended),
    page.on('destroyed', ended),
  ]);
}

/**
 * Told, in words for the log, once it has gone for good: a navigation that has only begun may still
 * end as a download, and the document stays.
 */
export function onDocumentReplaced(page: Page, replaced: (reason: string) => void): () => void {
  return together([
    page.on('did-navigate', () => replaced('the page navigated')),
    page.on('process-gone', () => replaced('the page crashed')),
    page.on('destroyed', () => replaced('the window was closed')),
  ]);
}
