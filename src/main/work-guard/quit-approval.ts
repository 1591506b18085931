import type { Clock } from '../../shared/timers.ts';

/** How the pages' word that their work may go stands; each state calls itself off in the end. */
const STATES = {
  none: { lastsMs: null, frees: false },
  /** The next quit passes without a question. */
  approved: { lastsMs: 60_000, frees: false },
  /** That quit closes the windows now; one that gets stuck is called off. */
  leaving: { lastsMs: 5000, frees: true },
  /** The program ends, and nobody can hold it any more. */
  ending: { lastsMs: null, frees: true },
} as const;

type State = keyof typeof STATES;

const MOVES = {
  approve: { from: ['none', 'approved', 'leaving'], to: 'approved' },
  leave: { from: ['approved'], to: 'leaving' },
  end: { from: ['none', 'approved', 'leaving'], to: 'ending' },
  callOff: { from: ['approved', 'leaving'], to: 'none' },
} as const satisfies Readonly<
  Record<string, { readonly from: readonly State[]; readonly to: State }>
>;

interface QuitApprovalPorts {
  /** Further windows of pages ask before they close, unless they are free to. */
  readonly freeDetached: (free: boolean) => void;
  /** Every page that was asked hears that the workspace stays. */
  readonly tellCancelled: () => void;
  readonly clock: Clock;
}

export function quitApproval({ freeDetached, tellCancelled, clock }: QuitApprovalPorts) {
  let state: State = 'none';
  let cancelTimer = () => {};

  /** False: it does not happen in this state. */
  function move(name: keyof typeof MOVES): boolean {
    const { from, to }: { readonly from: readonly State[]; readonly to: State } = MOVES[name];
    if (!from.includes(state)) return false;
    cancelTimer();
    const { lastsMs, frees } = STATES[to];
    if (frees !== STATES[state].frees) freeDetached(frees);
    state = to;
    cancelTimer =
      lastsMs === null ? () => {} : clock.after(lastsMs, () => cancelRendererWorkApproval());
    return true;
  }

  function cancelRendererWorkApproval({ alwaysNotify = false } = {}) {
    if (move('callOff') || (alwaysNotify && state !== 'ending')) tellCancelled();
  }

  return Object.freeze({
    state: () => state,
    markRendererWorkApproved: () => void move('approve'),
    cancelRendererWorkApproval,
    /** The pages hear nothing: they are asked anew at once. */
    withdrawRendererWorkApproval: () => void move('callOff'),
    beginApprovedQuit: () => void move('leave'),
    markRendererWorkQuitCompleting: () => void move('end'),
  });
}
