import type { Window } from '../../../../platform/windows.ts';
import type {
  LocalWindowView,
  WindowScreen,
} from '../../../../shared/contracts/local-window-contract.ts';
import { type Log, safely } from '../../../../shared/guarded.ts';
import { type Clock, systemClock } from '../../../../shared/timers.ts';
import type { ApplicationState } from '../../application/application-state.ts';
import type { StartFailureChoice } from './start-failure-box.ts';

interface FailedStartWatch {
  readonly state: () => ApplicationState;
  readonly onState: (listener: (state: ApplicationState) => void) => () => void;
  /** Whether a window tells the person of it. */
  readonly failureShown: () => boolean;
  readonly show: (code: string) => Promise<StartFailureChoice>;
  readonly end: (choice: StartFailureChoice) => Promise<void>;
  readonly clock?: Clock | undefined;
  readonly log: Log;
}

/** So long a failure may stand before anybody asks whether it is seen. */
const FAILURE_GRACE_MS = 3000;
const FAILURE_RECHECK_MS = 5000;
const FAILURE_SCREENS: readonly WindowScreen[] = ['unavailable', 'recovery-key'];

/** Shows a failed start in a box of its own, once, when no window shows it; answers its end. */
export function watchFailedStart(ports: FailedStartWatch): () => void {
  const { clock = systemClock, log } = ports;
  let cancel: (() => void) | null = null;
  let isOver = false;

  function follow(state: ApplicationState) {
    if (isOver) return;
    if (failedStartCode(state) !== null) {
      cancel ??= clock.after(FAILURE_GRACE_MS, look);
      return;
    }
    cancel?.();
    cancel = null;
  }

  function look() {
    cancel = null;
    const code = isOver ? null : failedStartCode(ports.state());
    if (code === null) return;
    if (safely(ports.failureShown, false)) {
      cancel = clock.after(FAILURE_RECHECK_MS, look);
      return;
    }
    isOver = true;
    log(`start: a failed start was not seen (${code}): the failure window is shown`);
    void tell(code);
  }

  async function tell(code: string) {
    try {
      await ports.end(await ports.show(code));
    } catch {
      await ports.end('close');
    }
  }

  const forget = ports.onState(follow);
  follow(ports.state());
  return () => {
    isOver = true;
    cancel?.();
    forget();
  };
}

/** Null: this start has not failed. */
export function failedStartCode({ phase, unavailable, supervisor }: ApplicationState) {
  if (phase === 'stopping') return null;
  if (phase === 'unavailable' && unavailable) return unavailable.code;
  if (supervisor?.phase !== 'failed') return null;
  return supervisor.failure?.reason ?? 'LOCAL_APP_START_FAILED';
}

/** Whether the person can read of the failure in the window of the cards. */
export function failureSeen(view: LocalWindowView | null, window: Window | null): boolean {
  if (!view || !window || window.isDestroyed() || !window.isVisible()) return false;
  if (window.page.isLoading() || window.page.isCrashed()) return false;
  return FAILURE_SCREENS.includes(view.screen);
}
