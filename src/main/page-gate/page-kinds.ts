import type { PageRule } from '../../platform/pages.ts';
import {
  LOCAL_PAGE_PARTITION,
  SHELL_WINDOW_PARTITION,
} from '../../shared/contracts/local-constants.ts';
import { isWordAuthNavigation } from '../browser-views/editors/managed-word-editor-policy.ts';
import { downloadableUrl, loadableUrl } from '../browser-views/loadable-url.ts';
import { classifySignInWindowNavigation } from '../sign-in-window/sign-in-addresses.ts';
import { SIGNED_OUT_PAGE } from '../utils/local-page.ts';
import { MICROSOFT_PARTITION } from '../web-safety/browser-partitions.ts';

export interface PageKind extends PageRule {
  /** Its partition; null: whoever makes the page names one of the kind's own. */
  readonly session: string | null;
  /**
   * Who opens any other address, and what the page wants in a new window: the `workspace`, as a tab, in
   * Office, a mail or phone program (`navigation-guard.ts`); the `browser`, as a tab or in such a program
   * (`address-rules.ts`); the person's own browser, for a `sign-in` (`sign-in-window.ts`); nobody.
   */
  readonly elsewhere: 'workspace' | 'browser' | 'sign-in' | null;
}

const nowhere = () => false;
/** Not its own address: a link in a file would load the page anew, and break off what goes on there. */
const OWN = {
  session: LOCAL_PAGE_PARTITION,
  shows: (url: string) => url === SIGNED_OUT_PAGE,
  elsewhere: 'workspace',
} as const;
const EMPTY = { shows: nowhere, elsewhere: null } as const;

/**
 * Every kind of page that there is, and where it may go by itself or be led by a server or the person.
 * The main side alone loads what does not stand here, as the page that says that the workspace is offline.
 */
export const PAGE_KINDS = {
  /** The shell's cards, in a window of their own and above the workspace. */
  card: { session: SHELL_WINDOW_PARTITION, ...EMPTY },
  workspace: OWN,
  /** Its further windows: panels, small ones, a presentation. */
  further: OWN,
  /** A page from outside, in the Browser. */
  outside: { session: null, shows: url => loadableUrl(url) !== null, elsewhere: 'browser' },
  /**
   * A document in its online editor, which may ask a company's own server who the person is. It is never
   * empty: its sign-in could write into it.
   */
  document: {
    session: MICROSOFT_PARTITION,
    shows: url => downloadableUrl(url) !== null,
    elsewhere: 'browser',
  },
  /** Where such a document asks the person to sign in. It begins empty, and is seen only where it may go. */
  documentSignIn: {
    session: MICROSOFT_PARTITION,
    shows: isWordAuthNavigation,
    elsewhere: null,
  },
  /** Signing in to an outside service, in the only session that the cookies are copied from. */
  signIn: {
    session: '',
    shows: url => classifySignInWindowNavigation(url) === 'continue',
    elsewhere: 'sign-in',
  },
  /** Unseen: a document on its way to a PDF file. */
  paper: { session: null, ...EMPTY },
  /** Never loads anything: it holds a box, or lies below a view that fills its window. */
  empty: { session: '', ...EMPTY },
} as const satisfies Readonly<Record<string, PageKind>>;
