import type { Bounds } from '../../platform/windows.ts';
import type { WindowsController } from '../local/windows/windows-controller.ts';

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

/** How the workspace's side asks for the cards' window; it is made later. */
export type ShellWindowHooks = Pick<
  WindowsController,
  'showForLock' | 'showForOperation' | 'showShellWindow' | 'overWindow' | 'putCardAway' | 'cover'
>;
export type CoverCard = ShellWindowHooks['cover'];
