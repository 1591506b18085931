import type { Page } from '../../../platform/pages.ts';
import { keepNewest } from '../../utils/keep-newest.ts';

/** So that a page which asks to close a document that is gone hears that it is closed. */
export type ClosedEditors = ReturnType<typeof closedEditors>;

const MOST_REMEMBERED = 256;

export function closedEditors() {
  const pages = new Map<string, number>();
  return Object.freeze({
    remember(id: string, { id: page }: Page) {
      pages.delete(id);
      pages.set(id, page);
      keepNewest(pages, MOST_REMEMBERED);
    },
    /** The page that had the document, or did not get it; null: not one of these. */
    pageOf: (id: string) => pages.get(id) ?? null,
    forget: (id: string) => void pages.delete(id),
  });
}
