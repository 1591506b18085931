import {
  type Guarded,
  isBoolean,
  isInstant,
  isUuid,
  listOf,
  nullable,
  record,
  text,
  whole,
} from '../../src/shared/strict-read.ts';

/** Among many more the browser engine takes too long for each letter that is typed. */
export const MAX_NOTE_LENGTH = 100_000;

/** What the person looks for. */
export const isWanted = text(200);

const PLACE = { changedAt: isInstant, id: isUuid };
const isNoteText = text(MAX_NOTE_LENGTH, { least: 0 });

export const isNote = record({ ...PLACE, text: isNoteText });
/** One note of the workspace's page. */
export type Note = Guarded<typeof isNote>;

export const isNotePlace = record(PLACE);
/** Notes are read in pages, the newest first; a note's place leads to those behind it. */
export type NotePlace = Guarded<typeof isNotePlace>;

const isUnkeptNote = record({ id: text(40), text: nullable(isNoteText) });
/** What the person typed and the disk refused; null: the note was deleted. */
export type UnkeptNote = Guarded<typeof isUnkeptNote>;
export const areUnkeptNotes = listOf(isUnkeptNote);

export const isNotesPage = record(
  { notes: listOf(isNote), more: isBoolean },
  /** What earlier pages left: whoever is given it keeps it. */
  { unkept: areUnkeptNotes },
);
export type NotesPage = Guarded<typeof isNotesPage>;

const isNoteChange = record({ revision: whole(1), id: isUuid, note: nullable(isNote) });
/** How a note stands after a change, null once removed; the latest change has the highest revision. */
export type NoteChange = Guarded<typeof isNoteChange>;
export const areNoteChanges = listOf(isNoteChange);
