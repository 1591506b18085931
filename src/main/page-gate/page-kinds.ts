import type { PageRule } from '../../platform/pages.ts';
import {
  FILE_PAGE_PARTITION,
  LOCAL_ORIGIN,
  LOCAL_PAGE_PARTITION,
  SHELL_WINDOW_PARTITION,
} from '../../shared/contracts/local-constants.ts';
import { isWordAuthNavigation } from '../browser-views/editors/managed-word-editor-policy.ts';
import { loadableUrl, siteUrl } from '../browser-views/loadable-url.ts';
import { classifySignInWindowNavigation } from '../sign-in-window/sign-in-addresses.ts';
import { SIGNED_OUT_PAGE } from '../utils/local-page.ts';
import { MICROSOFT_PARTITION } from '../web-safety/browser-partitions.ts';

export interface PageKind extends PageRule {
  /** Its partition; null: whoever makes the page names one of the kind's own. */
  readonly session: string | null;
}

const nowhere = () => false;

/**
 * Every kind of page that there is, and where it may go by itself or be led by a server or the person.
 * The main side alone loads what does not stand here, as the page that says that the workspace is offline.
 * Any other address, and what a page wants in a new window, is opened by whom a row names; else by nobody.
 */
export const PAGE_KINDS = {
  /** The shell's cards, in a window of their own and above the workspace. */
  card: { session: SHELL_WINDOW_PARTITION, shows: nowhere },
  /**
   * The workspace's own, in all its windows; see `navigation-guard.ts`. Not even its own address: a link in a
   * file would load the page anew, and break off what goes on there.
   */
  workspace: { session: LOCAL_PAGE_PARTITION, shows: url => url === SIGNED_OUT_PAGE },
  /**
   * Shows one of the user's files; see `file-views.ts`. Links in the file open in the same way as
   * links in the workspace's own page, but only if the user clicks on them and they don't lead into
   * the workspace.
   */
  file: { session: FILE_PAGE_PARTITION, shows: nowhere },
  /** A page from outside, in the Browser; see `address-rules.ts`. */
  outside: { session: null, shows: url => loadableUrl(url) !== null },
  /**
   * A document in its online editor, which may ask a company's own server who the person is; as above. It is
   * never empty: its sign-in could write into it.
   */
  document: { session: MICROSOFT_PARTITION, shows: url => siteUrl(url) !== null },
  /** Where such a document asks the person to sign in. It begins empty, and is seen only where it may go. */
  documentSignIn: {
    session: MICROSOFT_PARTITION,
    shows: url => isWordAuthNavigation(url, LOCAL_ORIGIN),
  },
  /**
   * Signing in to an outside service, in the only session that the cookies are copied from; see
   * `sign-in-window.ts`.
   */
  signIn: {
    session: '',
    shows: url => classifySignInWindowNavigation(url, LOCAL_ORIGIN) === 'continue',
  },
  /** Unseen: a document on its way to a PDF file. */
  paper: { session: null, shows: nowhere },
  /** Never loads anything: it holds a box, or lies below a view that fills its window. */
  empty: { session: '', shows: nowhere },
} as const satisfies Readonly<Record<string, PageKind>>;
