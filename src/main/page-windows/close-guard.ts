import type { Window } from '../../platform/windows.ts';
import { detachedWindows } from '../../shared/contracts/page-bridge/window-families.ts';
import type { Clock } from '../../shared/timers.ts';
import { onDocumentEnd } from '../utils/document-end.ts';
import { tellPage } from '../utils/tell-page.ts';

const CLOSE_GUARD_REPLY_TIMEOUT_MS = 45_000;

export type CloseGuard = ReturnType<typeof closeGuard>;

interface CloseGuardPorts {
  readonly window: Window;
  /** Everything ends now, and no page may hold it up. */
  readonly isReleased: () => boolean;
  readonly clock: Clock;
}

/** Asks a window's page before the window closes, once the page has armed it. */
export function closeGuard({ window, isReleased, clock }: CloseGuardPorts) {
  let isArmed = false;
  let isForced = false;
  /** While the page has a question that it has not answered. */
  let cancelReply: (() => void) | null = null;

  function endQuestion() {
    cancelReply?.();
    cancelReply = null;
  }

  function force() {
    isForced = true;
    endQuestion();
    if (!window.isDestroyed()) window.close();
  }

  window.on('close', event => {
    if (!isArmed || isForced || isReleased()) return;
    if (cancelReply === null) {
      tellPage(window.page, detachedWindows.onDetachedCloseRequested);
      cancelReply = clock.after(CLOSE_GUARD_REPLY_TIMEOUT_MS, force);
    }
    event.preventDefault();
  });
  window.on('closed', endQuestion);
  // Whatever loads next has not armed it, and would not know the question.
  onDocumentEnd(window.page, () => {
    isArmed = false;
    endQuestion();
  });

  return Object.freeze({
    isArmed: () => isArmed,
    arm(armed: boolean) {
      isArmed = armed;
    },
    /** The page has heard the question: the window stays, and the next close asks anew. */
    stay: endQuestion,
    /** Closes the window without asking its page. */
    force,
  });
}
