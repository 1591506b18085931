import type { Window } from '../../../platform/windows.ts';
import type { LocalWindowView } from '../../../shared/contracts/local-window-contract.ts';
import type { Clock } from '../../../shared/timers.ts';
import { needsCaptureProtection, withKeyWithheld } from '../cards/view-decorations.ts';

export type KeyGate = ReturnType<typeof createKeyGate>;

const NONE = -1;
/** A page shows the key until it has painted the next card over it. */
const STILL_PAINTED_MS = 500;

/**
 * Keeps the recovery key out of screen captures: the page gets it only once its window is protected
 * and has painted so, and the person may confirm it only once it has been drawn.
 */
export function createKeyGate(platform: NodeJS.Platform, clock: Clock) {
  let bound: Window | null = null;
  let isProtected = false;
  /** Names one stretch of protection, so that an answer to an earlier one means nothing. */
  let token = 0;
  let released = NONE;
  let shown = NONE;
  let cancelTimer = () => {};

  function protect(window: Window, wanted: boolean) {
    if (bound !== window) {
      bound = window;
      isProtected = false;
      token += 1;
    }
    if (wanted === isProtected) return;
    isProtected = wanted;
    cancelTimer();
    // Where a computer cannot protect windows the person still needs the key.
    const set = () => void window.setContentProtection(wanted).catch(() => {});
    if (wanted) {
      token += 1;
      set();
    } else cancelTimer = clock.after(STILL_PAINTED_MS, set);
  }

  return Object.freeze({
    /** The view as the window may have it now; every view goes through here. */
    guarded(window: Window, view: LocalWindowView) {
      protect(window, needsCaptureProtection(view));
      if (view.screen !== 'recovery-key') return view;
      // Elsewhere whoever records the screen sees protected windows all the same.
      const warned = platform === 'win32' ? view : { ...view, screenShareWarning: true as const };
      if (released !== token) return withKeyWithheld(warned, token);
      return Object.freeze({
        ...warned,
        keyToken: token,
        ...(shown === token && { keyConfirmable: true as const }),
      });
    },
    /** The page has painted under this protection: the key may follow. */
    release(asked: unknown) {
      if (isProtected && asked === token) released = token;
    },
    /** The page has drawn the key that it got under this protection. */
    drawn(asked: unknown) {
      if (isProtected && asked === token && released === token) shown = token;
    },
    isKeyOnScreen: () => isProtected && released === token && shown === token,
    /** The page loads anew: what it had painted counts no more. */
    startAnew() {
      token += 1;
    },
  });
}
