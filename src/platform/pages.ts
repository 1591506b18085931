import type { Cancellable, Heard } from './events.ts';
import type { Session } from './sessions.ts';

export interface Pages extends Heard<{ created: readonly [page: Page] }> {
  /** Of windows and of embedded views. */
  all(): readonly Page[];
}

export interface PageOptions {
  readonly session?: Session;
  /** Path of the bundled script that runs before the page's own in every frame. */
  readonly bridgeScript?: string;
  /** `#RRGGBB` or `#AARRGGBB`, seen until the page paints. */
  readonly background?: string;
  /** False: the page's alert, confirm and prompt are answered as cancelled. True when absent. */
  readonly dialogs?: boolean;
}

/** Questions about a destroyed page are answered; anything else asked of it throws `DESKTOP_GONE`. */
export interface Page extends Heard<PageEvents> {
  /** Never used again in a run. */
  readonly id: number;
  readonly session: Session;
  /** The page has this bridge script; "" without one. */
  readonly bridgeScript: string;
  isDestroyed(): boolean;
  isCrashed(): boolean;
  isLoading(): boolean;
  /** "" before the first load. */
  url(): string;
  title(): string;

  /** Resolves when the page has loaded; rejects with a `LoadError`. */
  load(
    url: string,
    options?: { readonly headers?: Readonly<Record<string, string>> },
  ): Promise<void>;
  loadFile(
    path: string,
    options?: { readonly query?: Readonly<Record<string, string>> },
  ): Promise<void>;
  reload(options?: { readonly ignoringCache?: boolean }): void;
  stop(): void;
  canGoBack(): boolean;
  canGoForward(): boolean;
  back(): void;
  forward(): void;

  /** Heard by the bridge script of the top frame, in the order sent. */
  send(channel: string, ...values: readonly unknown[]): void;
  focus(): void;
  zoom(): number;
  setZoom(factor: number): void;
  isMuted(): boolean;
  setMuted(muted: boolean): void;
  /** Runs a script among the page's own; its value comes back as JSON carries it. */
  run(script: string): Promise<unknown>;

  /** A PDF file on A4. */
  printToPdf(options?: {
    readonly landscape?: boolean;
    readonly backgrounds?: boolean;
  }): Promise<Uint8Array>;
  /** What it shows now, as a PNG file. */
  capture(): Promise<Uint8Array>;
}

export interface NavigationEvent extends Cancellable {
  readonly url: string;
  readonly isMainFrame: boolean;
}

export interface PageEvents {
  /** A page wants its main frame elsewhere; never told for `load`. */
  'will-navigate': readonly [event: NavigationEvent];
  /** Any frame, the main one too. */
  'will-frame-navigate': readonly [event: NavigationEvent];
  /** Any frame, and also a redirect of what `load` began. */
  'will-redirect': readonly [event: NavigationEvent];
  /** The main frame begins to load another document, whoever asked. */
  'did-start-navigation': readonly [url: string];
  'did-navigate': readonly [url: string];
  'did-navigate-in-page': readonly [url: string];
  'did-finish-load': readonly [];
  /** The main frame's: -3 when it was cancelled or replaced by another load. */
  'did-fail-load': readonly [error: LoadError];
  'title-changed': readonly [title: string];
  'audible-changed': readonly [audible: boolean];
  /** The page wanted a new window; it never gets one. */
  'wanted-window': readonly [url: string];
  /** The page's before-unload asks to stay; prevented, it is left all the same. */
  'unload-refused': readonly [event: Cancellable];
  'context-menu': readonly [at: ContextMenuRequest];
  console: readonly [text: string, source: string, line: number];
  /** The page's process ended; the page can load again or be destroyed. */
  'process-gone': readonly [reason: 'clean-exit' | 'crashed' | 'killed', exitCode: number];
  destroyed: readonly [];
}

export interface ContextMenuRequest {
  readonly x: number;
  readonly y: number;
  readonly selectionText: string;
  readonly isEditable: boolean;
  readonly linkUrl: string;
}

export interface LoadError extends Error {
  readonly errno: number;
  readonly url: string;
}
