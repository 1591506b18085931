import {
  isBoolean,
  isInstant,
  isUuid,
  listOf,
  nullable,
  record,
  text,
  whole,
} from '../../src/shared/strict-read.ts';

/** One note of the workspace's page. */
export type Note = Readonly<{ id: string; text: string; changedAt: string }>;

/** Among many more the browser engine takes too long for each letter that is typed. */
export const MAX_NOTE_LENGTH = 100_000;

/** What the person looks for. */
export const isWanted = text(200);

const PLACE = { changedAt: isInstant, id: isUuid };
export const isNote = record({ ...PLACE, text: text(MAX_NOTE_LENGTH, { least: 0 }) });

/** Notes are read in pages, the newest first; a note's place leads to those behind it. */
export type NotePlace = Readonly<{ changedAt: string; id: string }>;
export type NotesPage = Readonly<{
  notes: readonly Note[];
  more: boolean;
  /** What earlier pages left: whoever is given it keeps it. */
  unkept?: readonly UnkeptNote[];
}>;

/** What the person typed and the disk refused; null: the note was deleted. */
export type UnkeptNote = Readonly<{ id: string; text: string | null }>;

export const isNotePlace = record(PLACE);
export const areUnkeptNotes = listOf(
  record({ id: text(40), text: nullable(text(MAX_NOTE_LENGTH, { least: 0 })) }),
);
export const isNotesPage = record(
  { notes: listOf(isNote), more: isBoolean },
  { unkept: areUnkeptNotes },
);

/** How a note stands after a change, null once removed; the latest change has the highest revision. */
export type NoteChange = Readonly<{ revision: number; id: string; note: Note | null }>;

export const areNoteChanges = listOf(
  record({ revision: whole(1), id: isUuid, note: nullable(isNote) }),
);
