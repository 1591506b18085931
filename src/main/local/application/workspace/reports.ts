/*
 * Carries supervisor reports into the state, the log and the step on the starting card, and
 * separately remembers which notices were seen. A report is compared with the stored phase before
 * it replaces it; storing first would silence the log.
 */
import type { LocalAccessSnapshot } from '../../access/access-snapshot.ts';
import { isConnectionNotice } from '../../access/access-snapshot.ts';
import type { SupervisorState } from '../../programs/supervisor/supervisor-state.ts';
import type { ApplicationCore } from '../application-core.ts';
import type { StateStore } from '../state-store.ts';

/** What the starting card says while a program is not ready yet. */
const PROCESS_START_STEPS: Readonly<Record<string, string>> = Object.freeze({
  engine: 'database',
  backend: 'backend',
  pages: 'pages',
});

/** Takes what the supervisor reports into the state and, where something changed, into the log. */
export function supervisorReported({ store, log }: ApplicationCore, report: SupervisorState) {
  const { phase, children, failure } = report;
  const told = phase === 'running' || phase === 'recovering' || phase === 'failed';
  // A repeated phase is not logged again, even when the process ids in it differ.
  if (told && store.current().supervisor?.phase !== phase) {
    const why = failure ? ` (${failure.child}: ${failure.reason})` : '';
    const pids = children.map(({ name, pid }) => `${name} ${pid ?? '-'}`).join(', ');
    log(`processes ${phase}${why}: ${pids}`);
  }
  sayStep(store, report);
  store.set({
    supervisor: Object.freeze({
      phase,
      failure: failure ? Object.freeze({ child: failure.child, reason: failure.reason }) : null,
    }),
  });
}

function sayStep(store: StateStore, { phase, children }: SupervisorState) {
  if (phase === 'running') store.startStepIs('finishing');
  if (phase !== 'starting') return;
  // With the engine ready and backend and pages not, `next` is the backend and the card gets step
  // 'backend' with 1 of 3 done.
  const next = children.find(({ state }) => state !== 'ready');
  const done = children.filter(({ state }) => state === 'ready').length;
  store.startStepIs(
    next ? (PROCESS_START_STEPS[next.name] ?? null) : null,
    children.length > 0 ? { done, total: children.length } : null,
  );
}

/** Tells which notices are new to the person: those that came while the workspace was open. */
export function noticeMemory() {
  let seen: ReadonlySet<string> = new Set();
  return Object.freeze({
    freshOf({ state, notices }: LocalAccessSnapshot): readonly string[] {
      if (state !== 'unlocked') {
        // Replaces the memory, so a notice that is gone by now counts as new if it comes back
        // after unlocking.
        seen = new Set(notices);
        return Object.freeze([]);
      }
      return Object.freeze(
        notices.filter(notice => !seen.has(notice) && !isConnectionNotice(notice)),
      );
    },
    seenAll(snapshot: LocalAccessSnapshot | null): void {
      // Adds to the memory instead, so notices seen earlier while unlocked stay seen.
      seen = new Set([...seen, ...(snapshot?.notices ?? [])]);
    },
  });
}
