import type { CodedProblem, Progress } from '../../../shared/contracts/local-window-contract.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { listenerList } from '../../../shared/listeners.ts';
import type { Clock } from '../../../shared/timers.ts';
import { showsStartingCard } from '../cards/local-window-view.ts';
import type { ApplicationState } from './application-state.ts';

type Clocks = 'nowMs' | 'elapsedMs';

/** The clocks and the starting card follow from the rest, so nobody sets them. */
export type StatePatch = Partial<Omit<ApplicationState, Clocks | 'starting' | 'folderRoad'>>;

export type StateStore = ReturnType<typeof createStateStore>;

export const INITIAL_STATE: Omit<ApplicationState, 'language' | Clocks> = deepFreeze({
  phase: 'starting',
  starting: null,
  updateStep: null,
  unavailable: null,
  recoveryKey: null,
  access: null,
  supervisor: null,
  signingIn: false,
  busy: false,
  lastError: null,
  operation: null,
  result: null,
  freshNotices: [],
  firstRunNotices: [],
});

/** What the state says of a refusal, whatever else the refusal carries. */
export function problemOf({ code, retryAfterSeconds }: CodedProblem): CodedProblem {
  return Object.freeze({ code, ...(retryAfterSeconds !== undefined && { retryAfterSeconds }) });
}

export function createStateStore(options: {
  readonly language: InterfaceLanguage;
  readonly folderRoad: boolean;
  readonly clock: Pick<Clock, 'now' | 'elapsed'>;
  /** When the run began; the first card counts from there. */
  readonly startedAtMs?: number | null | undefined;
  readonly firstStart?: boolean | undefined;
}) {
  const { clock } = options;
  const moment = () => ({ nowMs: clock.now(), elapsedMs: clock.elapsed() });
  const listeners = listenerList<[]>();
  let runBeganAtMs = Number.isFinite(options.startedAtMs) ? (options.startedAtMs ?? null) : null;
  let firstStart = options.firstStart === true;
  let step: string | null = 'preparing';
  let progress: Progress | null = null;
  let shownSinceMs: number | null = null;

  function derived(state: ApplicationState): ApplicationState {
    if (!showsStartingCard(state)) {
      shownSinceMs = null;
      return Object.freeze({ ...state, starting: null });
    }
    if (shownSinceMs === null) {
      shownSinceMs =
        runBeganAtMs !== null && runBeganAtMs <= state.nowMs ? runBeganAtMs : state.nowMs;
      runBeganAtMs = null;
    }
    const starting = Object.freeze({ step, progress, firstStart, sinceMs: shownSinceMs });
    return Object.freeze({ ...state, starting });
  }

  let state = derived({
    ...INITIAL_STATE,
    language: options.language,
    ...moment(),
    ...(options.folderRoad && { folderRoad: true }),
  });

  /** Publishes a new state; when it returns, every listener has heard of it. */
  function set(patch: StatePatch) {
    // A stop is final: what still ends beside it may not bring another card up.
    const phase = state.phase === 'stopping' ? state.phase : (patch.phase ?? state.phase);
    state = derived({ ...state, ...patch, phase, ...moment() });
    listeners.tell();
  }

  return Object.freeze({
    current: () => state,
    set,
    // A listener may change the state itself: who is told after it gets the newer one.
    onState: (listener: (state: ApplicationState) => void) => listeners.add(() => listener(state)),
    /** Says on the starting card what the start does now. */
    startStepIs(nextStep: string | null, nextProgress: Progress | null = null) {
      const same =
        step === nextStep &&
        progress?.done === nextProgress?.done &&
        progress?.total === nextProgress?.total;
      if (same) return;
      step = nextStep;
      progress = nextProgress && Object.freeze({ ...nextProgress });
      if (state.starting) set({});
    },
    /** From now on no card says that this is the first start after an install. */
    firstStartIsOver() {
      firstStart = false;
    },
  });
}
