import { listenerList } from '../../../../src/shared/listeners.ts';

const STORED = 'draft';

export type Draft = ReturnType<typeof openDraft>;

/**
 * A text that the workspace keeps only when the person says so. Until then it lives as long as the
 * window, also when the page is loaded anew.
 */
export function openDraft(storage: Pick<Storage, 'getItem' | 'setItem'>) {
  const changed = listenerList();
  let text = storage.getItem(STORED) ?? '';
  const write = (next: string) => {
    text = next;
    storage.setItem(STORED, text);
    changed.tell();
  };
  return Object.freeze({
    text: () => text,
    isEmpty: () => text.trim() === '',
    onChange: changed.add,
    write,
    discard: () => write(''),
  });
}
