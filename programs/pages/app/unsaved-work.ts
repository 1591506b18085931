import type { LocalShellBridge } from '../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { WorkGuardBridge } from '../../../src/shared/contracts/page-bridge/shell-families.ts';
import { type Clock, within } from '../../../src/shared/timers.ts';
import type { Question } from './desk/question.tsx';
import type { Draft } from './draft/draft.ts';
import type { KeptFiles } from './files/kept-files.ts';
import type { NotesDesk } from './notes/notes-desk.ts';
import type { Recorder } from './recording/recorder.ts';
import { texts } from './words.ts';

export interface UnsavedWorkPorts {
  readonly guard: WorkGuardBridge;
  readonly idleLock: Pick<LocalShellBridge['idleLock'], 'outcome'> | undefined;
  readonly notes: NotesDesk;
  readonly draft: Draft;
  /** As a note. */
  readonly keepDraft: () => void;
  readonly recorder: Recorder;
  readonly files: KeptFiles;
  readonly showDraft: () => void;
  readonly ask: <Answer extends string>(question: Question<Answer>) => Promise<Answer>;
  readonly withdrawQuestion: () => void;
  readonly clock: Clock;
}

/** A lock gives its pages a little more. */
const MOST_SAVING_MS = 40_000;

/** Before the page goes it keeps what it can; what is for the person to decide, it asks. */
export function guardUnsavedWork(ports: UnsavedWorkPorts): void {
  const { guard, notes, draft, keepDraft, recorder, files, clock } = ports;

  /** Whether the workspace has it all; a file may take as long as a few words must not. */
  async function allKept(): Promise<boolean> {
    await notes.flush();
    return notes.isKept() && !files.isKeeping();
  }

  async function keepUnattended() {
    if (!draft.isEmpty()) keepDraft();
    const wasRecording = recorder.state().is === 'recording';
    const { end } = await within(recorder.stop(), MOST_SAVING_MS, { clock });
    if (wasRecording) ports.idleLock?.outcome({ failed: end === 'done' ? 0 : 1 });
    await allKept();
  }

  async function mayGo(): Promise<boolean> {
    if (!draft.isEmpty()) {
      ports.showDraft();
      const answers = { keep: texts.keepAsNote, discard: texts.discard, stay: texts.stay };
      const answer = await ports.ask({ message: texts.draftQuestion, answers, escape: 'stay' });
      if (answer === 'stay') return false;
      if (answer === 'keep') keepDraft();
      else draft.discard();
    }
    // The program itself has asked whoever records.
    await within(recorder.stop(), MOST_SAVING_MS, { clock });
    if (await allKept()) return true;
    const answers = { stay: texts.stay, leave: texts.leave };
    return (
      (await ports.ask({ message: texts.notKeptQuestion, answers, escape: 'stay' })) === 'leave'
    );
  }

  guard.onWorkGuardCheck(async mode => {
    if (mode === 'interactive') return mayGo();
    await keepUnattended();
    return true;
  });
  guard.onWorkGuardCancelled(ports.withdrawQuestion);
  draft.onChange(guard.notifyWorkDirtied);
  notes.onChange(() => {
    if (!notes.isKept()) guard.notifyWorkDirtied();
  });
}
