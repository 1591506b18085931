/*
 * Turns a yes-or-no card into a promise. `ask` puts the card and its resolver into one shared
 * slot, where the redraw finds it through `card()`; `answer` empties the slot and resolves. While
 * the slot is taken, a further `ask` gets false at once.
 */
import type { QuestionCard } from '../../../shared/contracts/local-window-contract.ts';

interface ShellQuestionPorts {
  readonly redraw: () => void;
  /** Whether the question's card is on the screen. */
  readonly isDrawn: () => boolean;
  readonly bringForward: () => void;
}

export type ShellQuestion = ReturnType<typeof createShellQuestion>;

/** The shell's own question: one at a time, and no unless the person says yes. */
export function createShellQuestion({ redraw, isDrawn, bringForward }: ShellQuestionPorts) {
  let open: { readonly card: QuestionCard; readonly settle: (yes: boolean) => void } | null = null;

  function answer(yes: boolean) {
    if (!open) return;
    const { settle } = open;
    // Emptied first, so that the redraw no longer finds the card and an `answer` from within it
    // does nothing.
    open = null;
    redraw();
    settle(yes);
  }

  return Object.freeze({
    card: () => open?.card ?? null,
    answer,
    async ask(card: QuestionCard, signal?: AbortSignal): Promise<boolean> {
      if (open) {
        bringForward();
        return false;
      }
      if (signal?.aborted) return false;
      const refuse = () => answer(false);
      const answered = new Promise<boolean>(resolve => {
        open = {
          card,
          settle(yes) {
            signal?.removeEventListener('abort', refuse);
            resolve(yes);
          },
        };
      });
      signal?.addEventListener('abort', refuse, { once: true });
      redraw();
      // Nobody could answer a card that the redraw did not bring up.
      if (isDrawn()) bringForward();
      else refuse();
      return answered;
    },
  });
}
