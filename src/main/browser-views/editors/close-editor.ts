import type { MessageBoxOptions } from '../../../platform/dialogs.ts';
import type { EditorCloseAnswer, EditorStays } from '../../../shared/contracts/managed-browser.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import { type Clock, within } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { isWordEditor, type ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

interface EditorClosingPorts {
  readonly desktop: Pick<PageDesktop, 'dialogs' | 'language'>;
  readonly registry: Pick<ViewRegistry, 'isRegistered' | 'sendRecordEvent'>;
  /** Gives the document a window of its own; false: there is none for it. */
  readonly rescue: (record: ViewRecord) => boolean;
  readonly clock: Clock;
}

const WORD_EDITOR_CLOSE_TIMEOUT_MS = 15_000;
const CLOSED = Object.freeze({ success: true, closed: true });

export function editorClosing({
  desktop: { dialogs, language },
  registry,
  rescue,
  clock,
}: EditorClosingPorts) {
  /** What is being asked about each. Null: it may close, and has not yet. */
  const closing = new Map<ViewRecord, Promise<EditorCloseAnswer | null>>();
  /** Word did not let them go when the person wanted it. */
  const heldBack = new WeakSet<ViewRecord>();
  /** The person lets go of what is not saved in them. */
  const givenUp = new WeakSet<ViewRecord>();
  const forQuit = new WeakSet<ViewRecord>();

  /** Above the window that has the document. */
  async function wants(question: MessageBoxOptions, { host }: ViewRecord): Promise<boolean> {
    const shown = host?.isVisible() ? host : undefined;
    const { response } = await dialogs.showMessageBox(question, shown);
    return response === CLOSE_DOCUMENT;
  }

  function end({ view }: ViewRecord): EditorCloseAnswer {
    view.destroy();
    return CLOSED;
  }

  /** Null: they want it to close. */
  async function askPerson(record: ViewRecord): Promise<EditorCloseAnswer | null> {
    givenUp.delete(record);
    if (!isWordEditor(record)) return end(record);
    // Its window may have gone without it, and the person is to see what they are asked about.
    if (record.host?.isDestroyed() !== false && !rescue(record)) {
      return stays('host_unavailable');
    }
    const { host } = record;
    registry.sendRecordEvent(record, { type: 'editor-asked' });
    const isWanted = await wants(wordEditorCloseCopy(language()), record);
    if (!isWanted) return stays('cancelled', true);
    if (!isWordEditor(record)) return end(record);
    if (!registry.isRegistered(record) || record.host !== host) return stays('host_changed');
    return null;
  }

  /** Null: Word lets it go, or the person does without Word. */
  async function hearWord(
    record: ViewRecord,
    asked: Promise<boolean>,
  ): Promise<EditorCloseAnswer | null> {
    const answer = await within(asked, WORD_EDITOR_CLOSE_TIMEOUT_MS, { clock });
    if (answer.end === 'done' && answer.value) return null;
    // What can never be saved would else hold the document, and the whole program, for ever.
    if (heldBack.has(record) && (await wants(wordEditorDiscardCopy(language()), record))) {
      givenUp.add(record);
      return null;
    }
    heldBack.add(record);
    return answer.end === 'done'
      ? stays('document_prevented_close', true)
      : stays('close_unconfirmed');
  }

  async function close(record: ViewRecord): Promise<EditorCloseAnswer> {
    if (!isWordEditor(record) || givenUp.has(record)) return end(record);
    registry.sendRecordEvent(record, { type: 'editor-closing' });
    const asked = record.view.page.askToClose({ mustAnswer: true });
    return (await hearWord(record, asked)) ?? end(record);
  }

  /** One question at a time about each. */
  function during<Answer extends EditorCloseAnswer | null>(
    record: ViewRecord,
    work: Promise<Answer>,
  ): Promise<Answer | EditorCloseAnswer> {
    const answer = work.catch(() => stays('close_failed')).finally(() => closing.delete(record));
    void answer.then(answer => {
      if (answer === null || answer.closed) return;
      registry.sendRecordEvent(record, { type: 'editor-stays', reason: answer.reason });
    });
    closing.set(record, answer);
    return answer;
  }

  async function askAndClose(record: ViewRecord): Promise<EditorCloseAnswer> {
    return (await askPerson(record)) ?? close(record);
  }

  async function askBeforeQuit(record: ViewRecord): Promise<EditorCloseAnswer | null> {
    const { page } = record.view;
    return (await askPerson(record)) ?? hearWord(record, page.askToLeave({ unattended: true }));
  }

  return Object.freeze({
    /** Asks the person, then the page; whoever asks meanwhile gets the same answer. */
    async requestWordEditorClose(record: ViewRecord) {
      const answer = await (closing.get(record) ?? during(record, askAndClose(record)));
      return answer ?? during(record, close(record));
    },
    /** Asks them before a quit, and closes nothing yet; false: it stays. */
    async mayClose(record: ViewRecord) {
      const answer = await (closing.get(record) ?? during(record, askBeforeQuit(record)));
      return answer?.closed !== false;
    },
    /** Closes one that may; false: Word holds it back after all. */
    async closeForQuit(record: ViewRecord) {
      forQuit.add(record);
      const { closed } = await during(record, close(record));
      if (!closed) forQuit.delete(record);
      return closed;
    },
    /** It closes, or has closed, for a quit alone. */
    comesBack: (record: ViewRecord) => forQuit.has(record),
    isClosing: (record: ViewRecord) => closing.has(record),
  });
}

/** Success means that the request did its work, whatever the person and the page said. */
function stays(reason: EditorStays, success = false): EditorCloseAnswer {
  return Object.freeze({ success, closed: false, reason });
}

/** The answer that closes the document; any other keeps it. */
const CLOSE_DOCUMENT = 1;

/** Before a document closes: nobody but Word knows whether all of it has been saved. */
function wordEditorCloseCopy(language: InterfaceLanguage): MessageBoxOptions {
  return {
    type: 'question',
    title: UI.wordCloseTitle[language],
    message: UI.wordCloseMessage[language],
    detail: UI.wordCloseDetail[language],
    buttons: [UI.wordKeepEditing[language], UI.wordClose[language]],
    defaultId: 0,
    cancelId: 0,
  };
}

/** When Word holds it back again. */
function wordEditorDiscardCopy(language: InterfaceLanguage): MessageBoxOptions {
  return {
    ...wordEditorCloseCopy(language),
    type: 'warning',
    message: UI.wordDiscardMessage[language],
    detail: UI.wordDiscardDetail[language],
    buttons: [UI.wordKeepEditing[language], UI.wordDiscard[language]],
  };
}
