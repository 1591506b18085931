import type { LocalShellBridge } from '../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { type Clock, within } from '../../../src/shared/timers.ts';
import type { Tabs } from './browser/tabs/tabs.ts';
import type { Question } from './desk/question.tsx';
import type { NotesDesk } from './notes/notes-desk.ts';
import type { Recorder } from './recording/recorder.ts';
import { type KindRule, SHORT_MS, type Tasks } from './tasks/tasks.ts';
import { filled, someNames, texts } from './words.ts';

interface UnsavedWorkPorts {
  readonly guard: Pick<
    PageBridge,
    'onWorkGuardCheck' | 'onWorkGuardCancelled' | 'notifyWorkDirtied'
  >;
  readonly idleLock: Pick<LocalShellBridge['idleLock'], 'outcome'> | undefined;
  readonly notes: NotesDesk;
  /** What stands around the work; a window with one room has none. */
  readonly keepDesk?: (() => Promise<void>) | undefined;
  readonly recorder: Pick<Recorder, 'state' | 'stop'>;
  readonly tasks: Tasks;
  /** The pages from outside in this window, above which the person is asked themselves. */
  readonly tabs: Pick<Tabs, 'mayClose' | 'reopenDocuments'>;
  readonly ask: <Answer extends string>(question: Question<Answer>) => Promise<Answer>;
  readonly withdrawQuestion: () => void;
  readonly clock: Clock;
}

/** A lock gives its pages a little more. */
const MOST_SAVING_MS = 40_000;
/** Within this most is kept, and the person need not hear of it. */
const SILENT_MS = 2_000;

/**
 * Before the page goes it keeps what it can, and asks about the rest. Answers the same question for
 * whoever closes the window alone.
 */
export function guardUnsavedWork(ports: UnsavedWorkPorts): () => Promise<boolean> {
  const { guard, notes, recorder, tasks, clock, keepDesk = async () => {} } = ports;

  /** Each ends when the workspace has it: how long to wait for that, whoever asks must know. */
  const keepNotes = () => Promise.all([notes.flush(), keepDesk()]);
  async function keepWork(notesKept: Promise<unknown> = keepNotes()) {
    await notesKept;
    await tasks.settled(isWork);
  }
  async function keepRecording() {
    await recorder.stop();
    await tasks.settled(isRecording);
  }

  async function keepUnattended() {
    const wasRecording = recorder.state().is === 'recording';
    const kept = Promise.all([keepWork(), keepRecording()]);
    const { end } = await within(recorder.stop(), MOST_SAVING_MS, { clock });
    const isKept = end === 'done' && recorder.state().is === 'idle';
    if (wasRecording) ports.idleLock?.outcome({ failed: isKept ? 0 : 1 });
    await kept;
  }

  let isAsked = false;
  async function mayGo(): Promise<boolean> {
    isAsked = true;
    try {
      if (!(await ports.tabs.mayClose())) return false;
      const notesKept = keepNotes();
      const { end } = await within(notesKept, SILENT_MS, { clock });
      const isSlow = end !== 'done' || tasks.names(isWork).length > 0;
      const silentMs = isSlow ? SHORT_MS : SILENT_MS;
      if (!(await mayLeave(keepWork(notesKept), isWork, silentMs))) return false;
      // The program itself has asked whoever records. Who stays for anything else goes on recording.
      return await mayLeave(keepRecording(), isRecording, SILENT_MS);
    } finally {
      isAsked = false;
    }
  }

  async function mayLeave(kept: Promise<void>, isMeant: KindRule, silentMs: number) {
    const otherwise = kept.then(() => 'leave' as const);
    if ((await within(otherwise, silentMs, { clock })).end === 'done') return true;
    const names = tasks.names(isMeant);
    // Not everybody is about to leave: another language breaks it off too.
    const answers = { stay: texts.stay, leave: names.length > 0 ? texts.breakOff : texts.leave };
    const notDone = filled(texts.notDoneQuestion, { names: someNames(names) });
    const why = notes.view().state === 'noRoom' ? `${texts.noRoom} ` : '';
    const message = names.length > 0 ? notDone : why + texts.notKeptQuestion;
    return (await ports.ask({ message, answers, escape: 'stay', otherwise })) === 'leave';
  }

  guard.onWorkGuardCheck(async mode => {
    if (mode === 'interactive') return mayGo();
    await keepUnattended();
    return true;
  });
  guard.onWorkGuardCancelled(() => {
    // After their answer another question may be open already.
    if (isAsked) ports.withdrawQuestion();
    ports.tabs.reopenDocuments();
  });
  /** Only of what is new: whoever leaves without their last changes is not asked about them again. */
  function tellWhatBegins(onChange: (listener: () => void) => void, isOver: () => boolean) {
    let wasOver = true;
    onChange(() => {
      const isNew = wasOver && !isOver();
      wasOver = isOver();
      if (isNew) guard.notifyWorkDirtied();
    });
  }
  tellWhatBegins(notes.onChange, notes.isKept);
  tellWhatBegins(tasks.onChange, tasks.isDone);
  return mayGo;
}

const isRecording: KindRule = kind => kind === 'recording';
const isWork: KindRule = kind => !isRecording(kind);
