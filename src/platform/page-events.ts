import type { KeyPress } from '../shared/key-press.ts';
import type { Cancellable } from './events.ts';
import type { LoadError } from './page-loads.ts';
import type { HostEvents } from './protocol/events.ts';
import type { PageEdit } from './protocol/records.ts';

/** What a page tells of itself. */
export interface PageEvents {
  /** A page wants its main frame elsewhere; never told for `load`. */
  'will-navigate': readonly [event: NavigationEvent];
  /** Any frame, the main one too. */
  'will-frame-navigate': readonly [event: NavigationEvent];
  /** Any frame, and also a redirect of what `load` began. */
  'will-redirect': readonly [event: NavigationEvent];
  /** Its rule keeps the main frame from that address, which nobody loads there. */
  'led-elsewhere': readonly [wish: LedElsewhere];
  /** The main frame begins to load another document, whoever asked. */
  'did-start-navigation': readonly [url: string];
  'did-navigate': readonly [url: string];
  'did-navigate-in-page': readonly [url: string];
  /** With the frames that it began with; a window that waits to be seen can be shown now. */
  'did-finish-load': readonly [];
  /** The main frame's: -3 when it was cancelled or replaced by another load. */
  'did-fail-load': readonly [error: LoadError];
  'title-changed': readonly [title: string];
  'audible-changed': readonly [audible: boolean];
  'wanted-window': readonly [wanted: WantedWindow];
  found: readonly [result: FoundInPage];
  /** A request of the page failed, since nobody vouches for the server. */
  'certificate-refused': readonly [url: string, reason: string];
  /** Its process has not answered for a while. */
  unresponsive: readonly [];
  responsive: readonly [];
  /** The page's before-unload asks to stay; prevented, it is left all the same. */
  'unload-refused': readonly [event: Cancellable];
  'context-menu': readonly [at: ContextMenuRequest];
  /** Of pages with a key rule: what is typed from now on is for this one. */
  focused: readonly [];
  'wants-print': readonly [];
  /** A view's page did nothing with what could be a shortcut. */
  'unused-key': readonly [press: KeyPress];
  /** Of pages with a bridge alone. */
  console: readonly [text: string, source: string, line: number];
  /** The page's process ended; the page can load again or be destroyed. */
  'process-gone': readonly [reason: 'clean-exit' | 'crashed' | 'killed', exitCode: number];
  destroyed: readonly [];
}

export interface NavigationEvent extends Cancellable {
  readonly url: string;
  readonly isMainFrame: boolean;
  /** Of the page, or of a PDF file inside it. */
  readonly byLink: boolean;
  /** The person has done what leads there; for `https:` told of the main frame alone. */
  readonly byPerson: boolean;
}

interface LedElsewhere {
  readonly url: string;
  /** Its server sent it there, and what it was loading comes no more. */
  readonly isRedirect: boolean;
}

/** What a page wants to open; it gets nothing unless a page is made for it in the very same step. */
export interface WantedWindow {
  readonly url: string;
  /** They have just done something in the page, and nothing else has come of it. */
  readonly byPerson: boolean;
  /** They go on reading where they are. */
  readonly isBehind: boolean;
}

export type FoundInPage = Omit<HostEvents['page.found'], 'page'>;

export interface ContextMenuRequest {
  readonly x: number;
  readonly y: number;
  readonly selectionText: string;
  readonly isEditable: boolean;
  /** What would do something there now. */
  readonly edits: readonly PageEdit[];
  readonly linkUrl: string;
  /** For the word there, where it is misspelled. */
  readonly suggestions: readonly string[];
}
