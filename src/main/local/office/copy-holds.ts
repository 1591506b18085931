import type { Clock } from '../../../shared/timers.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';
import type { WorkspaceCoverNotice } from '../cloud-files/files-notices.ts';
import type { CopiesLog } from './copies-log.ts';
import type { CopyWatches } from './copy-watches.ts';

/** When copies may be opened, watched and told about: only while somebody may be present. */
export type CopyHolds = ReturnType<typeof copyHolds>;

interface CopyHoldsPorts {
  readonly gate: Pick<PageGate, 'coverModeActive' | 'onCoverModeChange' | 'lockInProgress'>;
  readonly clock: Clock;
  readonly watches: Pick<CopyWatches, 'pauseAll' | 'forgetEmptied' | 'resumeAll'>;
  readonly tell: (notice: WorkspaceCoverNotice) => void;
  readonly log: CopiesLog;
}

type State = keyof typeof STATES;

const STATES = Object.freeze({
  locked: { isHeld: false, closedBy: 'locked' },
  open: { isHeld: false, closedBy: null },
  covered: { isHeld: true, closedBy: 'covered' },
  /** Not covered, or no more; but a lock is near, and the gate doesn't say when it is over. */
  gated: { isHeld: true, closedBy: 'covered' },
  stopped: { isHeld: false, closedBy: 'stopped' },
} as const);

const GATE_RECHECK_MS = 1_000;

export function copyHolds({ gate, clock, watches, tell, log }: CopyHoldsPorts) {
  let state: State = 'locked';
  let unlocked = false;
  let cancelRecheck = () => {};
  const isHeld = () => STATES[state].isHeld;

  function settle({ held = isHeld() } = {}) {
    cancelRecheck();
    moveTo(stateNow(held));
    if (state === 'gated') cancelRecheck = clock.after(GATE_RECHECK_MS, settle);
  }

  function stateNow(held: boolean): State {
    if (state === 'stopped') return state;
    if (!unlocked) return 'locked';
    if (gate.coverModeActive()) return 'covered';
    return held && gate.lockInProgress() ? 'gated' : 'open';
  }

  function moveTo(next: State) {
    const before = state;
    if (next === before) return;
    state = next;
    if (before === 'open') watches.pauseAll(next === 'locked' ? 'lock' : 'cover');
    else if (next === 'locked') watches.forgetEmptied();
    if (STATES[before].isHeld !== isHeld()) tellCover(isHeld() ? 'covered' : 'uncovered');
    if (next === 'open') watches.resumeAll();
  }

  function tellCover(cover: WorkspaceCoverNotice['state']) {
    log({ event: cover });
    tell({ kind: 'workspace-cover', state: cover });
  }

  const stopHearing = gate.onCoverModeChange(() => settle());
  return Object.freeze({
    /** Why not now, or null. */
    closedBy: () => STATES[state].closedBy,
    isHeld,
    workspaceChanged(now: boolean) {
      unlocked = now;
      settle();
    },
    /** Holds all copies as long as the page gate is closed, whoever closed it. */
    holdForGate: () => settle({ held: true }),
    stop() {
      stopHearing();
      cancelRecheck();
      state = 'stopped';
    },
  });
}
