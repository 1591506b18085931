import type { EmbeddedView } from '../../platform/views.ts';
import type { Bounds, Window } from '../../platform/windows.ts';
import { isWordSite } from './editors/managed-word-editor-policy.ts';
import type { WordEditor } from './editors/word-editors.ts';

/** A page from outside, laid over the page that asked for it. */
export interface ViewRecord {
  /** Chosen by that page; one name for all windows. */
  readonly id: string;
  readonly partition: string;
  readonly view: EmbeddedView;
  /** The window that it belongs to; null while it is parked, on its way to another one. */
  host: Window | null;
  /** Whether its host's page wants it seen; it may be covered all the same. */
  visible: boolean;
  zIndex: number;
  /** Where that page last put it, as it said it. */
  lastCssBounds: CssBounds | null;
  /** A new one whenever it comes to another window. */
  generation: number;
  /**
   * The id of the user's file that the view shows. Null if it shows a website or a Word document.
   */
  readonly file: string | null;
  /** An open document, which is never thrown away by force. */
  readonly editor: WordEditor | null;
}

/** Returns whether the view shows a website, where a lock may lose what the user has typed. */
export const isWebsite = ({ editor, file }: ViewRecord) => editor === null && file === null;

/** In pixels of the host's page, at its own zoom. */
export type CssBounds = Bounds;

/** Whether it may hold what only Word has: a page that has fallen, or gone to another site, has none of it. */
export function isWordEditor({ editor, view: { page } }: ViewRecord): boolean {
  const isThere = !page.isDestroyed() && !page.isCrashed();
  return editor !== null && isThere && isWordSite(page.url());
}
