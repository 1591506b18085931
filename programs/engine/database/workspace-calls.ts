/*
 * Answers calls with prepared statements on one open database. The tables must exist before the
 * calls are built, since preparing a statement on a missing table throws. Values given by the
 * caller pass a guard before a statement uses them, so a refused one changes nothing in the
 * database.
 */
import {
  type Fields,
  type Guard,
  isRecord,
  isUuid,
  nullable,
  parseJson,
} from '../../../src/shared/strict-read.ts';
import type { Engine } from '../../shared/engine-calls.ts';
import { bestOf } from '../../shared/find-text.ts';
import {
  isNote,
  isNotePlace,
  isWanted,
  MAX_NOTE_LENGTH,
  type Note,
  type NotePlace,
} from '../../shared/notes.ts';
import { EngineError } from '../engine-error.ts';
import type { EncryptedDatabase } from './encrypted-database.ts';

export type WorkspaceCalls = Readonly<Record<keyof Engine, (given: Fields) => Fields>>;

/** Enough for a screen or two, so that neither a call nor a page grows with the workspace. */
const NOTES_IN_PAGE = 60;
/** Long notes come fewer at once. */
const LETTERS_IN_PAGE = 5 * MAX_NOTE_LENGTH;
/** Before every note. */
const START = Object.freeze({ changedAt: '\uffff', id: '' });

/** The backend's calls, each answered from the database at once. */
export function workspaceCalls(database: EncryptedDatabase): WorkspaceCalls {
  // Writes put 1 in the column named only; replacing the old record relies on that column being
  // unique.
  const person = {
    read: database.prepare<[], { record: string }>('SELECT record FROM person'),
    write: database.prepare<[string]>('INSERT OR REPLACE INTO person (only, record) VALUES (1, ?)'),
    remove: database.prepare<[]>('DELETE FROM person'),
  };
  // The list goes on from a place instead of skipping a number of rows, so a note added at the top
  // between two pages makes none repeat. After changedAt T and id b come notes with T and an id
  // above b, then older ones.
  const notes = {
    list: database.prepare<[NotePlace & { readonly most: number }], Note>(
      `SELECT id, text, changed_at AS changedAt FROM notes
      WHERE changed_at <= @changedAt AND (changed_at < @changedAt OR id > @id)
      ORDER BY changed_at DESC, id LIMIT @most`,
    ),
    all: database.prepare<[], Note>(
      'SELECT id, text, changed_at AS changedAt FROM notes ORDER BY changed_at DESC, id',
    ),
    write: database.prepare<[string, string, string]>(
      'INSERT OR REPLACE INTO notes (id, text, changed_at) VALUES (?, ?, ?)',
    ),
    remove: database.prepare<[string]>('DELETE FROM notes WHERE id = ?'),
  };
  return Object.freeze({
    readPerson() {
      const row = person.read.get();
      return { person: row ? parseJson(row.record) : null };
    },
    writePerson({ person: record }) {
      if (record === null) person.remove.run();
      else person.write.run(JSON.stringify(required(record, isRecord)));
      return {};
    },
    listNotes({ after }) {
      const place = required(after, nullable(isNotePlace)) ?? START;
      const found: Note[] = [];
      let letters = 0;
      // One row more than a page is asked for, to tell whether more follow: of 61 short notes 60
      // are kept and the 61st makes more true, while exactly 60 run out and leave it false.
      for (const note of notes.list.iterate({ ...place, most: NOTES_IN_PAGE + 1 })) {
        letters += note.text.length;
        // The note that goes over the limit is not kept; a page that goes on from the last one
        // kept begins with it.
        if (found.length === NOTES_IN_PAGE || letters > LETTERS_IN_PAGE) {
          return { notes: found, more: true };
        }
        found.push(note);
      }
      return { notes: found, more: false };
    },
    findNotes({ words }) {
      const { found, more } = bestOf(required(words, isWanted), notes.all.iterate());
      return { notes: found, more };
    },
    writeNote({ note }) {
      const { id, text, changedAt } = required(note, isNote);
      notes.write.run(id, text, changedAt);
      return {};
    },
    removeNote({ id }) {
      notes.remove.run(required(id, isUuid));
      return {};
    },
  });
}

function required<T>(value: unknown, guard: Guard<T>): T {
  if (!guard(value)) throw new EngineError('LOCAL_ENGINE_REQUEST_INVALID');
  return value;
}
