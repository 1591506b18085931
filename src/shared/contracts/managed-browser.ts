import type { BrowserAct } from '../browser-keys.ts';
import type { KeyPress } from '../key-press.ts';

/**
 * What a page hears of the pages from outside that it shows inside itself. Those of an older
 * generation speak of a view that has come to another window since.
 */
export type ManagedBrowserEvent = ViewEvent & {
  readonly id: string;
  readonly generation: number;
  /** Milliseconds since the epoch. */
  readonly timestamp: number;
};

export type ViewEvent =
  | (Place & HistoryState & { readonly type: 'loading'; readonly loading: boolean })
  | (Required<Place> & HistoryState & { readonly type: 'navigated' | 'ready' })
  | (Required<Place> & { readonly type: 'title' })
  | { readonly type: 'audio-state'; readonly audible: boolean }
  /** False: it has not answered for a while. Whoever sends it elsewhere then ends its process. */
  | { readonly type: 'responsive-state'; readonly responsive: boolean }
  | LoadFailure
  | Refusal
  | { readonly type: 'crashed'; readonly reason: string; readonly exitCode: number }
  | FoundText
  | { readonly type: 'certificate-error'; readonly error: string; readonly url: string }
  /** The page shows it as it sees fit; nothing has opened. */
  | WantedTab
  | SecurityEvent
  | PermissionEvent
  /** What the view shows is a file, which can be downloaded. */
  | { readonly type: 'file' }
  /** The person works in the view from now on. */
  | { readonly type: 'focused' }
  /** Pressed inside the view, whose own page has no use for the key. */
  | { readonly type: 'key'; readonly act: BrowserAct }
  /** The user has pressed a key that the page of a file doesn't use. */
  | { readonly type: 'press'; readonly press: KeyPress }
  /** The person is asked whether the document may close, and should see it. */
  | { readonly type: 'editor-asked' }
  /** They want it to; Word has to let it go. */
  | { readonly type: 'editor-closing' }
  | { readonly type: 'editor-stays'; readonly reason: EditorStays }
  /** The document's page has closed. */
  | {
      readonly type: 'editor-closed';
      /** Only for a quit: it opens again with the workspace, or as soon as the quit is called off. */
      readonly comesBack?: boolean;
    };

interface WantedTab {
  readonly type: 'new-window';
  readonly url: string;
  readonly partition: string;
  /** The person goes on reading where they are. */
  readonly isBehind?: boolean;
  /** A document, which no view shows but its editor. */
  readonly editorKind?: 'word';
  /** The page has led there by itself. */
  readonly isUnasked?: boolean;
}

interface Place {
  readonly url: string;
  readonly title?: string;
}

interface HistoryState {
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
}

export interface LoadFailure {
  readonly type: 'failed';
  /** The engine's number, where it gave one. */
  readonly errorCode?: number;
  readonly errorDescription: string;
  readonly url: string;
  /** Who noticed: the engine, or whoever began the load. */
  readonly phase: 'runtime' | 'create' | 'navigate';
  readonly filterDecision: 'allowed' | 'blocked' | 'whitelist' | 'unknown';
}

/** The engine's number for a server that answered with an error and no page; the view has gone there. */
export const ERROR_ALONE = -379;

/** The engine's number for the answer to what a form has sent, where nobody has kept it. */
export const ANSWER_GONE = -400;

/** The address was not even asked for, or its server could not be trusted. */
export interface Refusal {
  readonly type: 'failed';
  readonly errorCode: -2;
  readonly errorDescription: string;
  readonly securityError: 'security' | 'payment' | 'certificate';
  readonly url: string;
}

export interface FoundText {
  readonly type: 'found-in-page';
  readonly requestId: number;
  /** From 1; 0 when there is none. */
  readonly activeMatchOrdinal: number;
  readonly matches: number;
  readonly finalUpdate: boolean;
}

/** The `detail` of a document's link that was handed over, and that no program took. */
export const NO_PROGRAM = 'no-program';

export interface SecurityEvent {
  readonly type:
    | 'external-protocol-launched'
    | 'external-protocol-blocked'
    | 'suspicious-url-blocked'
    | 'suspicious-url-monitored'
    | 'payment-flow-blocked'
    | 'payment-flow-monitored'
    | 'payment-flow-allowed'
    | 'site-data-cleared';
  readonly url: string;
  readonly action: 'allowed' | 'blocked';
  readonly signal: 'protocol' | 'security' | 'payment';
  readonly reason: string;
  readonly host?: string;
  readonly mode?: string;
  readonly detail?: string;
  /** True: they have just done what leads there, and wait for something to happen. */
  readonly byPerson?: boolean;
}

export interface PermissionEvent {
  readonly type: 'permission-allowed' | 'permission-denied';
  readonly permission: string;
  readonly status: 'allowed' | 'denied';
  /** Who asked, as well as it can be told. */
  readonly url: string | null;
  /** The person waits for what was refused, and nothing else tells them. */
  readonly isMissed?: boolean;
}

/** Of a view that asks for no other. */
export const BROWSER_PARTITION = 'persist:browser';

/** Why no view was made: another one has to go first. */
export const TOO_MANY_VIEWS = 'Too many managed browser views';
/** The same: it stands in another window. */
export const VIEW_ELSEWHERE = 'Invalid browser id';

/** Why a document is still open. */
export type EditorStays =
  | 'cancelled'
  | 'document_prevented_close'
  | 'close_unconfirmed'
  | 'close_failed'
  | 'host_changed'
  | 'host_unavailable';

export type EditorCloseAnswer =
  | { readonly success: true; readonly closed: true }
  | {
      readonly success: boolean;
      readonly closed: false;
      readonly reason: EditorStays;
    };
