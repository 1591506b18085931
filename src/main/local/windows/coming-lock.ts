import type { ApplicationState } from '../application/application-state.ts';

/**
 * The workspace is out of sight, and its pages keep their work before it is locked. Nobody who has
 * their PIN in the fingers waits for that: the card stands there already, and what it takes waits.
 */
export function comingLock({ redraw }: { readonly redraw: () => void }) {
  let isUnlocked = false;
  const waiting: ((goesOn: boolean) => void)[] = [];

  function end(goesOn: boolean) {
    for (const tell of waiting.splice(0)) tell(goesOn);
  }

  return Object.freeze({
    /** The state as the lock will leave it. */
    after(state: ApplicationState): ApplicationState {
      const access = state.access && { ...state.access, state: 'locked' as const };
      return { ...state, access, busy: waiting.length > 0, lastError: null, removal: null };
    },
    follow({ access }: ApplicationState) {
      isUnlocked = access?.state === 'unlocked';
      if (!isUnlocked) end(true);
    },
    /** False: nothing that was typed before counts after it. */
    async over(): Promise<boolean> {
      if (!isUnlocked) return true;
      const over = new Promise<boolean>(resolve => waiting.push(resolve));
      redraw();
      return over;
    },
    forget() {
      if (waiting.length === 0) return;
      end(false);
      redraw();
    },
  });
}
