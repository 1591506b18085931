/**
 * Where the hold stands. A cover goes on standing while it is saved for and while its lock is due,
 * but nothing uncovers it any more.
 */
export type HoldPhase = 'quiet' | 'reported' | 'covered' | 'passing' | 'lock-due';

export type HoldMove =
  /** The lock waits and nothing changes. */
  | 'hold'
  /** Covers the windows where that is possible, else lets the lock go. */
  | 'cover'
  /** The same, but where no cover is possible the pages save first. */
  | 'cover-or-save'
  /** Nothing yet: the lock that the close causes will cover. */
  | 'cover-at-close'
  /** The pages save, then the workspace locks. */
  | 'save-and-lock'
  /** There is nothing left to save. */
  | 'lock-unsaved';

/** Everything that can happen, and what it leads to in each phase. Where none stands, nothing does. */
export const HOLD_EVENTS = {
  idleLimitReached: { reported: 'cover-or-save', covered: 'hold', passing: 'hold' },
  lockAsked: { reported: 'cover' },
  screenLocked: { reported: 'cover', covered: 'hold' },
  closeAsked: { reported: 'cover-at-close' },
  /** The recording ended, or became one that cannot go on unseen. */
  recordingOver: { covered: 'save-and-lock' },
  recordingPageGone: { covered: 'lock-unsaved' },
  coverTimeOver: { covered: 'save-and-lock' },
  cardLost: { covered: 'save-and-lock' },
} as const satisfies Readonly<Record<string, Partial<Record<HoldPhase, HoldMove>>>>;

export type HoldEvent = keyof typeof HOLD_EVENTS;
