import type { Page } from '../../platform/pages.ts';
import { radio } from '../../shared/contracts/page-bridge/service-families.ts';
import type { RadioNowPlaying } from '../../shared/contracts/radio.ts';
import { guarded } from '../../shared/guarded.ts';
import { onDocumentReplaced } from '../utils/document-end.ts';
import { tellPage } from '../utils/tell-page.ts';

/**
 * The pages that have tuned a station. One that is closed, lost or loaded anew has forgotten its
 * tokens, so what they stand for is released.
 */
export function tunedPages(release: (pageId: number) => void) {
  const pages = new Map<number, { readonly page: Page; readonly stopWatching: () => void }>();

  function end(id: number) {
    pages.get(id)?.stopWatching();
    pages.delete(id);
    guarded(console.warn, "[radio] releasing a closed window's streams", () => release(id));
  }

  return Object.freeze({
    add(page: Page) {
      const { id } = page;
      if (pages.has(id)) return;
      pages.set(id, { page, stopWatching: onDocumentReplaced(page, () => end(id)) });
    },
    tell(id: number, news: RadioNowPlaying) {
      const tuned = pages.get(id);
      if (tuned) tellPage(tuned.page, radio.onNowPlaying, news);
    },
    releaseAll() {
      for (const id of pages.keys()) end(id);
    },
  });
}
