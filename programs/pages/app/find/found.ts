import { finds, MOST_FOUND } from '../../../shared/find-text.ts';
import type { Note } from '../../../shared/notes.ts';
import type { Desk } from '../desk/desk.ts';
import { fileActs } from '../files/file-acts.ts';
import { wantedFile } from '../files/files-window.tsx';
import type { KeptFiles } from '../files/kept-files.ts';
import type { NotesDesk } from '../notes/notes-desk.ts';
import { wantedNote } from '../notes/notes-window.tsx';

export interface Found {
  readonly id: string;
  readonly room: 'notes' | 'files';
  /** What a note says there, or the file's name. */
  readonly words: string;
  readonly open: () => void;
}

export interface FindPorts {
  readonly desk: Desk;
  readonly notes: NotesDesk;
  readonly findNotes: (words: string) => Promise<readonly Note[]>;
  readonly files: KeptFiles;
}

/** Looks for the words in all notes, and in the names of all files. */
export async function find(words: string, ports: FindPorts): Promise<readonly Found[]> {
  const { desk, notes, findNotes, files } = ports;
  const has = finds(words);
  /** False: the room stands in a window of its own, which came forward. */
  const opens = (room: Found['room']) => {
    desk.open(room);
    return desk.front()?.room === room;
  };
  const kept = words.trim() === '' ? [] : await findNotes(words).catch(() => []);
  // What was typed a moment ago may not be kept yet.
  const here = notes.view().notes;
  const known = new Map(here.map(note => [note.id, note]));
  const others = kept.filter(({ id }) => !known.has(id));
  const allNotes = [...here.filter(({ text }) => has(text)), ...others];
  const foundNotes = allNotes.slice(0, MOST_FOUND).map(note => {
    const line = sentenceWith(note.text, words);
    return {
      id: note.id,
      room: 'notes' as const,
      words: fromWord(line, words),
      open() {
        if (!opens('notes')) return;
        notes.bring(note);
        wantedNote.want({ id: note.id, line });
      },
    };
  });
  const foundFiles = (files.all() ?? [])
    .filter(({ name }) => has(name))
    .slice(0, MOST_FOUND)
    .map(file => ({
      id: file.id,
      room: 'files' as const,
      words: file.name,
      open() {
        if (!opens('files')) return;
        fileActs(file, { files, copies: undefined, show: wantedFile.want })[0]?.act();
      },
    }));
  return [...foundNotes, ...foundFiles];
}

/** A whole line may be as long as a page. */
function sentenceWith(text: string, words: string): string {
  const sentences = text
    .split(/\n|(?<=\D[.!?؟…])\s+(?=\S)/)
    .filter(sentence => sentence.trim() !== '');
  return sentences.find(finds(words)) ?? sentences.find(findsFirst(words)) ?? sentences[0] ?? '';
}

/** So many words before the one that was looked for leave it in sight. */
const MOST_BEFORE = 4;

function fromWord(sentence: string, words: string): string {
  const said = sentence.trim().split(/\s+/);
  const place = said.findIndex(findsFirst(words));
  return place > MOST_BEFORE ? `… ${said.slice(place - 1).join(' ')}` : sentence;
}

const findsFirst = (words: string) => finds(words.trim().split(/\s+/)[0] ?? '');
