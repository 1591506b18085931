import { areUnkeptNotes } from '../../../shared/notes.ts';
import { windowMemory } from '../window-memory.ts';

export type UnkeptNotes = ReturnType<typeof unkeptNotes>;

/**
 * What was typed here and the workspace has not kept yet; null: the note was deleted. It is still
 * there when the page breaks off and is loaded anew.
 */
export function unkeptNotes(storage: Pick<Storage, 'getItem' | 'setItem'>) {
  const memory = windowMemory(storage, 'unkept-notes', areUnkeptNotes);
  const texts = new Map((memory.read() ?? []).map(({ id, text }) => [id, text]));
  const store = () => memory.write(Array.from(texts, ([id, text]) => ({ id, text })));

  return Object.freeze({
    texts: texts as ReadonlyMap<string, string | null>,
    changed(id: string, text: string | null) {
      texts.set(id, text);
      store();
    },
    /** It may have been changed again meanwhile. */
    kept(id: string, text: string | null) {
      if (texts.get(id) === text) texts.delete(id);
      store();
    },
  });
}
