import { safely } from '../../../../src/shared/guarded.ts';
import { parseJson } from '../../../../src/shared/strict-read.ts';
import { areUnkeptNotes } from '../../../shared/notes.ts';

const STORED = 'unkept-notes';

export type UnkeptNotes = ReturnType<typeof unkeptNotes>;

/**
 * What was typed here and the workspace has not kept yet; null: the note was deleted. It is still
 * there when the page breaks off and is loaded anew.
 */
export function unkeptNotes(storage: Pick<Storage, 'getItem' | 'setItem'>) {
  const stored = parseJson(storage.getItem(STORED) ?? '');
  const texts = new Map(areUnkeptNotes(stored) ? stored.map(({ id, text }) => [id, text]) : []);

  /** Without room for it there, it waits in the page alone. */
  function store() {
    const unkept = Array.from(texts, ([id, text]) => ({ id, text }));
    safely(() => storage.setItem(STORED, JSON.stringify(unkept)), undefined);
  }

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
