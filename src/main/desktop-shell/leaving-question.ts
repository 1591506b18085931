import type { Page } from '../../platform/pages.ts';
import { type Log, safely } from '../../shared/guarded.ts';
import type { IdleLockHold } from '../idle-lock/idle-lock-hold.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import type { Leave } from '../work-guard/leave.ts';
import type { WorkGuard } from '../work-guard/work-guard.ts';
import type { RecordingQuestion, RecordingQuestions } from './desktop-shell-ports.ts';
import type { Leaving } from './window-ports.ts';

interface LeavingQuestionPorts {
  readonly gate: Pick<
    PageGate,
    'pageGateEpoch' | 'lockInProgress' | 'coverModeActive' | 'localMessageBoxSignal' | 'beginReload'
  >;
  readonly idleLock: Pick<
    IdleLockHold,
    'recordingReported' | 'closeCovers' | 'passBeforeClosing' | 'noLockFollows' | 'stopAndLock'
  >;
  readonly questions: RecordingQuestions;
  readonly workGuard: WorkGuard;
  /** Every page keeps its work by itself, in the time that a lock gives. */
  readonly keepWork: () => Promise<unknown>;
  /** The same, out of sight and within this time. */
  readonly leave: (mostMs: number) => Promise<unknown>;
  /** A quit would, in a page from outside that a lock has ended and that has not come back. */
  readonly losesTyped: () => boolean;
  readonly putCardAway: () => void;
  /** In the open workspace's place, so that nobody can be asked anything. */
  readonly isKeyShown: () => boolean;
  readonly lock: () => Promise<unknown>;
  readonly log: Log;
}

/** Of what the person lets go, a page only keeps how far it came. */
const LAST_WORD_MS = 1000;

export type LeavingQuestion = ReturnType<typeof leavingQuestion>;

/** Asks the person before they would lose a recording, or what is not saved yet. */
export function leavingQuestion(ports: LeavingQuestionPorts) {
  const { gate, idleLock, questions, workGuard } = ports;
  let isOpen = false;

  /** A lock closes the question, and so keeps the recording from being cut by an old answer. */
  async function mayStopRecording(kind: Leaving): Promise<boolean> {
    const words = safely<RecordingQuestion | null>(() => questions.words(kind), null);
    if (words === null) {
      ports.log('local-shell close: LOCAL_RECORDING_QUESTION_UNAVAILABLE');
      return false;
    }
    return agrees(words, gate.localMessageBoxSignal());
  }

  async function agrees(question: RecordingQuestion, signal: AbortSignal): Promise<boolean> {
    isOpen = true;
    try {
      return (await questions.ask(question, signal)) === true;
    } catch {
      return false;
    } finally {
      isOpen = false;
    }
  }

  function bringQuestionForward(): boolean {
    if (isOpen) safely(questions.bringForward, undefined);
    return isOpen || workGuard.bringQuestionForward();
  }

  return Object.freeze({
    bringQuestionForward,
    /** Of this page alone; null: it stays as it is. */
    async confirmReload(page: Page): Promise<Leave | null> {
      if (bringQuestionForward()) return null;
      if (idleLock.recordingReported()) {
        if (!(await mayStopRecording('reload'))) return null;
        await idleLock.passBeforeClosing();
        idleLock.noLockFollows();
      }
      return workGuard.confirmReload(page);
    },
    /** True: it may go on. */
    async confirm(kind: Leaving): Promise<boolean> {
      if (bringQuestionForward()) return false;
      const isBehindKey = kind === 'quit' && ports.isKeyShown();
      if (isBehindKey) {
        // Some recordings end with the lock.
        if (idleLock.recordingReported() && !(await mayStopRecording(kind))) return false;
        // Over its card all else can be asked.
        await ports.lock();
      }
      const breaksOff = kind === 'quit' && questions.quitBreaksOff?.(ports.losesTyped());
      if (breaksOff) {
        const { question, over, answered } = breaksOff;
        if (!(await agrees(question, over).finally(answered))) return false;
      }
      const wasCovered = gate.coverModeActive();
      const isCoveredQuit = wasCovered && kind === 'quit';
      // The question about an open document can stand over the lock screen, but over no cover.
      const saveRecording = () =>
        isCoveredQuit && workGuard.hasOpenEditors()
          ? idleLock.stopAndLock()
          : idleLock.passBeforeClosing();
      if (gate.pageGateEpoch() === null || (gate.lockInProgress() && !wasCovered)) return true;
      // Below a card nobody sees what a page asks, and while a PIN is typed no page is heard.
      if (kind !== 'close' && kind !== 'sign-out') safely(ports.putCardAway, undefined);
      if (idleLock.recordingReported()) {
        // The lock that follows covers the window, and the recording goes on behind it.
        if (kind === 'close' && !wasCovered && idleLock.closeCovers()) return true;
        if (!isBehindKey && !(await mayStopRecording(kind))) return false;
        await saveRecording();
      } else if (isCoveredQuit) await saveRecording();
      if (kind === 'sign-out') {
        // The lock that follows gives the pages no time, and the workspace stays on this computer.
        await ports.keepWork();
        return true;
      }
      if (wasCovered || gate.coverModeActive()) {
        if (kind === 'quit') workGuard.approveQuit();
        return true;
      }
      const { confirmBeforeQuit, confirmBeforeLock } = workGuard;
      // After all but a restore the pages from outside come back with what was typed there.
      const endReload = kind === 'restore' ? undefined : gate.beginReload();
      const confirmed = kind === 'quit' ? confirmBeforeQuit() : confirmBeforeLock();
      const mayGo = await confirmed.finally(endReload);
      if (!mayGo || kind !== 'close') idleLock.noLockFollows();
      // The quit that follows closes the pages at once.
      if (mayGo && kind === 'quit') await ports.leave(LAST_WORD_MS);
      return mayGo;
    },
  });
}
