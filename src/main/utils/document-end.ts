import type { Page } from '../../platform/pages.ts';

/** Told when what a page shows goes, whatever takes it away; answers the removal. */
export function onDocumentEnd(page: Page, ended: () => void): () => void {
  const removals = [
    page.on('did-start-navigation', ended),
    page.on('process-gone', ended),
    page.on('destroyed', ended),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}
