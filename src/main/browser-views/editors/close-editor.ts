import type { MessageBoxOptions } from '../../../platform/dialogs.ts';
import type { EditorCloseAnswer, EditorStays } from '../../../shared/contracts/managed-browser.ts';
import { type Clock, within } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import { CLOSE_DOCUMENT, wordEditorCloseCopy, wordEditorDiscardCopy } from './close-question.ts';

export interface EditorClosing {
  /** Asks the person, then the page; whoever asks meanwhile gets the same answer. */
  requestWordEditorClose(record: ViewRecord): Promise<EditorCloseAnswer>;
  isClosing(record: ViewRecord): boolean;
}

export interface EditorClosingPorts {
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
}: EditorClosingPorts): EditorClosing {
  const closing = new Map<ViewRecord, Promise<EditorCloseAnswer>>();
  /** Word did not let them go when the person wanted it. */
  const heldBack = new WeakSet<ViewRecord>();

  /** Above the window that has the document. */
  async function wants(question: MessageBoxOptions, { host }: ViewRecord): Promise<boolean> {
    const shown = host?.isVisible() ? host : undefined;
    const { response } = await dialogs.showMessageBox(question, shown);
    return response === CLOSE_DOCUMENT;
  }

  async function close(record: ViewRecord): Promise<EditorCloseAnswer> {
    const { view } = record;
    const { page } = view;
    const end = () => {
      view.destroy();
      return CLOSED;
    };
    if (page.isDestroyed() || page.isCrashed()) return end();
    // Its window may have gone without it, and the person is to see what they are asked about.
    if (record.host?.isDestroyed() !== false && !rescue(record)) {
      return stays('host_unavailable');
    }
    const { host } = record;
    registry.sendRecordEvent(record, { type: 'editor-asked' });
    const isWanted = await wants(wordEditorCloseCopy(language()), record);
    if (page.isDestroyed() || page.isCrashed()) return end();
    if (!isWanted) return stays('cancelled', true);
    if (!registry.isRegistered(record) || record.host !== host) return stays('host_changed');

    registry.sendRecordEvent(record, { type: 'editor-closing' });
    const asked = page.askToClose({ mustAnswer: true });
    const answer = await within(asked, WORD_EDITOR_CLOSE_TIMEOUT_MS, { clock });
    if (answer.end === 'done' && answer.value) return end();
    // What can never be saved would else hold the document, and the whole program, for ever.
    if (heldBack.has(record) && (await wants(wordEditorDiscardCopy(language()), record))) {
      return end();
    }
    heldBack.add(record);
    return answer.end === 'done'
      ? stays('document_prevented_close', true)
      : stays('close_unconfirmed');
  }

  return Object.freeze<EditorClosing>({
    requestWordEditorClose(record) {
      const underWay = closing.get(record);
      if (underWay !== undefined) return underWay;
      const answer = close(record)
        .catch(() => stays('close_failed'))
        .finally(() => closing.delete(record));
      void answer.then(answer => {
        if (answer.closed) return;
        registry.sendRecordEvent(record, { type: 'editor-stays', reason: answer.reason });
      });
      closing.set(record, answer);
      return answer;
    },
    isClosing: record => closing.has(record),
  });
}

/** Success means that the request did its work, whatever the person and the page said. */
function stays(reason: EditorStays, success = false): EditorCloseAnswer {
  return Object.freeze({ success, closed: false, reason });
}
