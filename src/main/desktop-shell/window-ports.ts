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
