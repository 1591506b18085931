import { bestOf, finds } from '../../../shared/find-text.ts';
import type { NotesPage } from '../../../shared/notes.ts';
import type { Desk } from '../desk/desk.ts';
import { wantedFile } from '../files/files-window.tsx';
import type { KeptFiles } from '../files/kept-files.ts';
import type { NotesDesk } from '../notes/notes-desk.ts';
import { wantedNote } from '../notes/notes-window.tsx';
import { linesSide, ownDirection } from '../typing/lines-side.ts';
import { withWholeNumbers } from '../typing/whole-numbers.ts';
import { filled, texts } from '../words.ts';

export interface Found {
  readonly id: string;
  readonly room: 'notes' | 'files';
  /** All of the note, or the file's name. */
  readonly text: string;
  /** What is shown of a note: what was found in it, and its first line, or the one that comes next. */
  readonly lines?: readonly ShownLine[];
  readonly open: () => void;
}

export interface ShownLine {
  readonly words: string;
  /** As the line runs in its note: it may begin with a word of another language. */
  readonly direction: 'ltr' | 'rtl';
}

export interface FindPorts {
  readonly desk: Desk;
  readonly notes: NotesDesk;
  readonly findNotes: (words: string) => Promise<NotesPage>;
  readonly files: KeptFiles;
  /** In a window of its own a room finds what it holds itself. */
  readonly only?: Found['room'];
}

export interface FoundPlaces {
  readonly found: readonly Found[];
  /** Others have the words too. */
  readonly more: boolean;
}

const NOTHING: NotesPage = { notes: [], more: false };

/**
 * Looks for the words in all notes, and in the names of all files; the best places come first. Fails
 * while the workspace cannot be asked.
 */
export async function find(words: string, ports: FindPorts): Promise<FoundPlaces> {
  const { desk, notes, findNotes, files, only } = ports;
  const kept = words.trim() === '' || only === 'files' ? NOTHING : await findNotes(words);
  // What was typed a moment ago may not be kept yet.
  const here = only === 'files' ? [] : notes.view().notes;
  const known = new Set(here.map(({ id }) => id));
  const allNotes = [...here, ...kept.notes.filter(({ id }) => !known.has(id))];
  const inNotes = bestOf(words, allNotes);
  const names = only === 'notes' ? [] : (files.all() ?? []);
  const inFiles = bestOf(
    words,
    names.map(file => ({ file, text: file.name })),
  );
  const places: readonly Found[] = [
    ...inNotes.found.map(note => {
      const sentence = sentenceWith(note.text, words);
      const at = sentence.at + sentence.text.length;
      return {
        ...({ id: note.id, room: 'notes', text: note.text } as const),
        lines: shownLines(note.text, sentence.at, words),
        open: () => wantedNote.want(desk, { note, at }),
      };
    }),
    ...inFiles.found.map(({ file, text }) => ({
      ...({ id: file.id, room: 'files', text } as const),
      open: () => wantedFile.want(desk, file.id),
    })),
  ];
  const { found } = bestOf(words, places, places.length);
  return { found, more: kept.more || inNotes.more || inFiles.more };
}

/** A whole line may be as long as a page. A number or one letter before a dot ends no sentence. */
const SENTENCE = /\S.*?(?:(?<=[^\s\d]{2}[.!?؟…])(?=\s+\S)|$)/gm;

function sentenceWith(text: string, words: string) {
  const sentences = Array.from(text.matchAll(SENTENCE), ({ 0: text, index: at }) => ({ text, at }));
  const best = (words: string) => bestOf(words, sentences, 1).found[0];
  return best(words) ?? best(firstOf(words)) ?? sentences[0] ?? { text, at: 0 };
}

function shownLines(text: string, at: number, words: string): readonly ShownLine[] {
  const [first = '', ...others] = text.split('\n').filter(line => line.trim() !== '');
  const begins = text.lastIndexOf('\n', at) + 1;
  const [found = ''] = text.slice(begins).split('\n', 1);
  const isFromRight = ownDirection(text).dir === 'rtl';
  const shown = (line: string, words = line): ShownLine => ({
    words: withWholeNumbers(words),
    direction: isFromRight || linesSide(line) === 'right' ? 'rtl' : 'ltr',
  });
  const place = shown(found, fromWord(found, at - begins, words));
  const count = [first, ...others].filter(finds(words)).length - 1;
  const more = count > 0 ? [shown(filled(texts.foundLinesMore, { count }))] : [];
  const beside = found === first ? others.slice(0, 1) : [first];
  return [place, ...beside.map(line => shown(line)), ...more];
}

/** A row has room for so many letters: the word that was looked for is the last of them. */
const MOST_SEEN = 32;

/** From the line's beginning if that has room, else from that of the sentence, or as much of it as has. */
function fromWord(line: string, sentenceAt: number, words: string): string {
  const said = line.trim().split(/\s+/);
  const first = line.slice(0, sentenceAt).split(/\S+/).length - 1;
  const isFound = finds(firstOf(words));
  // A telephone number may be written in several parts.
  const place = said.findIndex(
    (_, at) => at >= first && isFound(said.slice(Math.max(at - 7, first), at + 1).join(' ')),
  );
  const fits = (from: number) => said.slice(from, place + 1).join(' ').length <= MOST_SEEN;
  const from = said.findIndex((_, at) => at >= place || ((at === 0 || at >= first) && fits(at)));
  return from > 0 ? `… ${said.slice(from).join(' ')}` : line;
}

const firstOf = (words: string) => words.trim().split(/\s+/)[0] ?? '';
