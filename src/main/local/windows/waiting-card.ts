import type {
  LocalWindowView,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';

interface WaitingCardPorts {
  /** The workspace is on the screen, or a card above it is already. */
  readonly isBeforePerson: () => boolean;
  /** Told once of each card that has something to say or to ask. */
  readonly onWaits: () => void;
}

const ASKED_FOR: readonly WindowScreen[] = ['question', 'account', 'remove-workspace'];

/** The person has just asked for it, and has whatever lies before it go behind. */
export function isAskedFor({ screen }: LocalWindowView): boolean {
  return ASKED_FOR.includes(screen);
}

/**
 * A card that comes by itself while the workspace is put away would lie over other programs, and take
 * what is typed there.
 */
export function createWaitingCard({ isBeforePerson, onWaits }: WaitingCardPorts) {
  let waiting: WindowScreen | null = null;
  return Object.freeze({
    /** Asked at every drawing, with the card that is to lie above the workspace. */
    waits(card: LocalWindowView | null): boolean {
      const before = waiting;
      waiting = card === null || isBeforePerson() || isAskedFor(card) ? null : card.screen;
      if (waiting === null) return false;
      // Programs that start again want nothing of the person.
      if (waiting !== before && waiting !== 'restarting') onWaits();
      return true;
    },
  });
}
