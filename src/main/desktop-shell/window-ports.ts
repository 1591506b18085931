import type { Bounds, Window } from '../../platform/windows.ts';

/** Ends what was taken; only its first call counts. */
export type Release = () => void;

/** What the person does that takes their pages away. */
export type Leaving = 'close' | 'quit' | 'sign-out' | 'backup' | 'restore' | 'reload';

/** Where the workspace's window stands, so that a card can take its place without a jump. */
export interface WindowPlacement {
  readonly bounds: Bounds | null;
  readonly fullScreen: boolean;
  readonly maximized?: true;
  readonly zoomFactor: number | null;
}

/** How the cards' side asks for the window of the open workspace. */
export interface MainWindowPort {
  /**
   * The workspace is about to open: whatever shows nothing of it yet gets ready. The answer throws
   * that away, unless the workspace has taken it.
   */
  getReady(): () => void;
  /** Makes the window, or brings it forward. */
  show(): void;
  hide(): void;
  /** Loads the workspace's page anew; a hidden window comes up with it, unless it is to stay away. */
  reload(options?: { readonly staysHidden: boolean }): void;
  /** The live window, one that closes included. */
  native(): Window | null;
  /** Whether it is on the screen and not minimized. */
  windowShown(): boolean;
  /** Told of each new window before its page loads. */
  onMade(listener: (window: Window) => void): () => void;
  onShown(listener: () => void): () => void;
  lastZoomFactor(): number | null;

  /** The embedded views stay hidden while `owner` stands above them; null when refused. */
  holdBrowserViews(owner?: Window): Release | null;
  /** No other page window shows while a PIN is typed in `owner`; null when refused. */
  holdPageForSecretEntry(owner?: Window): Release | null;
  holdOutOfFullScreen(owner?: Window): Release;

  openPageDialogs(): number;
  onPageDialogsChanged(listener: (count: number) => void): () => void;
  /** The card of a failed page may show: no operation has closed the page on purpose. */
  pageUnavailableMayShow(): boolean;
  /** Asks where a recording or unsaved work would be lost; true: go on. */
  confirmCloseOrQuit(kind: Leaving): Promise<boolean>;
  bringQuestionForward(): boolean;
}

/** What the card of a covered workspace says. */
export interface CoverCardState {
  /** The cover's number; a PIN counts only for the cover it was typed under. */
  readonly cover: number;
  readonly boundAt: number;
  readonly saving: boolean;
}

export interface CoverCard {
  show(placement: WindowPlacement, state: CoverCardState): void;
  update(state: CoverCardState): void;
  hide(): void;
  window(): Window | null;
}

/** How the workspace's side asks for the cards' window; it is made later. */
export interface ShellWindowHooks {
  /** The lock screen takes the workspace's place. */
  showForLock(placement: WindowPlacement): void;
  /** The card of an operation is about to: until it is drawn, its window stands there empty. */
  showForOperation(placement: WindowPlacement): void;
  showShellWindow(): void;
  overWindow(): Window | null;
  /** The card above the workspace goes, as if the person had put it away. */
  putCardAway(): void;
  readonly cover: CoverCard;
}
