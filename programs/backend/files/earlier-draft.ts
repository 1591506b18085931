import { randomUUID } from 'node:crypto';
import { text } from 'node:stream/consumers';
import { succeeds } from '../../../src/shared/guarded.ts';
import { type Clock, wait } from '../../../src/shared/timers.ts';
import type { Engine } from '../../shared/engine-calls.ts';
import { type FileStore, withFile } from '../../shared/files/file-store.ts';
import { MAX_NOTE_LENGTH, type NotePlace, type NotesPage } from '../../shared/notes.ts';
import type { Notes } from '../web/notes.ts';
import { noteParts } from './note-parts.ts';

interface EarlierDraftPorts {
  readonly files: Pick<FileStore, 'open' | 'remove'>;
  readonly engine: Pick<Engine, 'listNotes'>;
  readonly notes: Pick<Notes, 'write' | 'areKept' | 'drop'>;
  readonly clock: Clock;
}

/** No list names it. */
export const DRAFT_FILE = '2871c2e0-bf09-4e19-abf2-4f2c15172700';
const RETRY_MS = 2_000;

/**
 * Notes were once too short for a long text, which stood in a draft of its own. It becomes notes
 * before any page reads them, also where an old backup brings one back, and goes once they are kept.
 */
export async function keepEarlierDraft({ files, engine, notes, clock }: EarlierDraftPorts) {
  const draft = await withFile(files, DRAFT_FILE, file => text(file.read()));
  if (draft === null) return;
  const missing =
    draft.trim() === '' ? [] : await notYetIn(engine, noteParts(draft, MAX_NOTE_LENGTH));
  const now = clock.now();
  // The first one last: what a kill leaves to the next start comes before the others.
  for (const [place, part] of missing.reverse().entries()) {
    await succeeds(notes.write(randomUUID(), part, new Date(now + place).toISOString()));
  }
  // What the disk refused is given to the first page, which tries again, as after a lock.
  notes.drop();
  void letGo();

  async function letGo() {
    while (!(notes.areKept() && (await succeeds(files.remove(DRAFT_FILE))))) {
      await wait(clock, RETRY_MS);
    }
  }
}

/** A kill may have come between the notes and the end of their draft. */
async function notYetIn({ listNotes }: EarlierDraftPorts['engine'], parts: readonly string[]) {
  const missing = [...parts];
  let last: NotePlace | null = null;
  do {
    const { notes, more }: NotesPage = await listNotes(last);
    for (const { text } of notes) {
      const place = missing.indexOf(text);
      if (place >= 0) missing.splice(place, 1);
    }
    const { id = '', changedAt = '' } = notes.at(-1) ?? {};
    last = more ? { id, changedAt } : null;
  } while (last);
  return missing;
}
