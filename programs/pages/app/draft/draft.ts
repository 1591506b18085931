import { succeeds } from '../../../../src/shared/guarded.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { singleFlight } from '../../../../src/shared/queues.ts';
import { type Clock, wait } from '../../../../src/shared/timers.ts';
import { DRAFT_FILE } from '../../../shared/draft.ts';
import type { WorkspaceFiles } from '../workspace.ts';

export interface DraftPorts {
  /** Lives as long as the window: it has the last word when the page is loaded anew. */
  readonly storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  readonly files: WorkspaceFiles;
  /** Ends when the workspace has every note. */
  readonly notesKept: () => Promise<void>;
  readonly clock: Clock;
}

export type Draft = ReturnType<typeof openDraft>;

const STORED = 'draft';
/** No more than this is lost when the computer goes to sleep, which locks at once. */
const PAUSE_MS = 500;

/**
 * A text that becomes a note only when the person says so. Until then it outlives every lock. One
 * window has it at a time: two would write over each other's words.
 */
export function openDraft({ storage, files, notesKept, clock }: DraftPorts) {
  const changed = listenerList();
  let isHere = false;
  /** Null until the workspace has said what it holds. */
  let text: string | null = null;
  let held: string | null = null;

  let becoming: Promise<unknown> = Promise.resolve();

  const holdText = singleFlight(async () => {
    while (text !== null && text !== held) {
      await wait(clock, PAUSE_MS);
      const next = text;
      if (await succeeds(holdOnce(next))) held = next;
    }
  });
  async function holdOnce(next: string) {
    if (next !== '') return files.write(DRAFT_FILE, new Blob([next]));
    // It may just have become a note, and is let go only once that is kept.
    await notesKept();
    await files.remove(DRAFT_FILE);
  }

  async function hold() {
    // Only then it is known what of the text is left.
    await becoming;
    await holdText();
  }

  /** Without room for it there, a page that is loaded anew reads what the workspace holds. */
  function store(next: string) {
    try {
      storage.setItem(STORED, next);
    } catch {
      storage.removeItem(STORED);
    }
  }

  function write(next: string) {
    text = next;
    store(next);
    changed.tell();
    void holdText();
  }

  async function read() {
    try {
      const found = await files.read(DRAFT_FILE);
      const last = found ? await found.text() : '';
      if (!isHere) return;
      // Perhaps only until the workspace ends, where the disk was full: so it is written once more.
      held = last === '' ? last : null;
      write(last);
    } catch {
      await wait(clock, PAUSE_MS);
      if (isHere) await read();
    }
  }

  return Object.freeze({
    text: () => text ?? '',
    /** Until then nothing can be written. */
    isRead: () => text !== null,
    isEmpty: () => !text?.trim(),
    onChange: changed.add,
    /** From now on it is written in this window. */
    take() {
      if (isHere) return;
      isHere = true;
      text = storage.getItem(STORED);
      changed.tell();
      void (text === null ? read() : holdText());
    },
    /** Ends when another window may take it, with every word. */
    async letGo() {
      await hold();
      isHere = false;
      text = null;
      held = null;
      storage.removeItem(STORED);
      changed.tell();
    },
    write,
    /** Lets its text go once that is kept elsewhere. A lock waits for both, or the person would have it twice. */
    async become(keep: (text: string) => Promise<unknown>) {
      const kept = text ?? '';
      becoming = keep(kept).then(() => {
        // The person may have written on meanwhile.
        if (text?.startsWith(kept)) write(text.slice(kept.length));
      });
      await becoming;
    },
    discard: () => write(''),
    /** Ends when the workspace holds all of it. */
    hold,
  });
}
