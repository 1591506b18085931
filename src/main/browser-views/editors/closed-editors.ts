import type { Page } from '../../../platform/pages.ts';
import { keepNewest } from '../../utils/keep-newest.ts';

/** So that a page which asks to close a document that is gone hears that it is closed. */
export interface ClosedEditors {
  remember(id: string, hostPage: Page): void;
  /** The page that had the document, or did not get it; null: not one of these. */
  pageOf(id: string): number | null;
  forget(id: string): void;
}

const MOST_REMEMBERED = 256;

export function closedEditors(): ClosedEditors {
  const pages = new Map<string, number>();
  return Object.freeze<ClosedEditors>({
    remember(id, { id: page }) {
      pages.delete(id);
      pages.set(id, page);
      keepNewest(pages, MOST_REMEMBERED);
    },
    pageOf: id => pages.get(id) ?? null,
    forget: id => void pages.delete(id),
  });
}
