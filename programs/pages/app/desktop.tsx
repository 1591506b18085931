import { render } from 'preact';
import { useEffect, useLayoutEffect, useReducer, useRef, useState } from 'preact/hooks';
import { isInterfaceLanguage, numberLocale } from '../../../src/shared/interface-language.ts';
import { systemClock } from '../../../src/shared/timers.ts';
import { MAX_NOTE_LENGTH, type Note } from '../../shared/notes.ts';
import { type Visible, visibleCards } from './board.ts';
import { notesDesk } from './notes-desk.ts';
import { PAGE_TEXTS } from './page-texts.ts';
import { workspace } from './workspace.ts';

const { lang } = document.documentElement;
const texts = PAGE_TEXTS[isInterfaceLanguage(lang) ? lang : 'en'];

const { session, keepNote, readNotes, followNotes } = workspace(systemClock, () =>
  location.replace('/sign-in'),
);
const desk = notesDesk({ keep: keepNote, read: readNotes, clock: systemClock });

function Desktop() {
  const [, redraw] = useReducer<number, void>(count => count + 1, 0);
  const [fresh, setFresh] = useState('');
  // Not later than this: the first notes may be told before the page is painted.
  useLayoutEffect(() => desk.onChange(redraw), []);
  const { notes, state, deleted } = desk.view();
  const addNote = () => {
    setFresh(desk.add());
    // It lies first, and only what is on the screen is drawn and can take the focus.
    scrollTo({ top: 0 });
  };
  return (
    <>
      <header>
        <div>
          <h1>{texts.notes}</h1>
          <Since connected={state !== 'connecting'} />
        </div>
        {/* Read out only where it matters: it changes at every pause in the writing. */}
        <output class={`state ${state}`} aria-live={state === 'notKept' ? 'polite' : 'off'}>
          {texts[state]}
        </output>
        <button type="button" class="primary" onClick={addNote}>
          {texts.newNote}
        </button>
      </header>
      {notes.length === 0 && state !== 'connecting' && <p class="nothing">{texts.nothing}</p>}
      <Board notes={notes} fresh={fresh} onFocused={() => setFresh('')} />
      {deleted && (
        <div class="undo" role="status">
          {texts.deleted}
          <button type="button" onClick={desk.restore}>
            {texts.undo}
          </button>
        </div>
      )}
    </>
  );
}

interface BoardProps {
  readonly notes: readonly Note[];
  /** The note that is to take the focus. */
  readonly fresh: string;
  readonly onFocused: () => void;
}

/** All notes have their place here; only those on the screen are drawn. */
function Board({ notes, fresh, onFocused }: BoardProps) {
  const board = useRef<HTMLElement>(null);
  const [{ columns, from, to }, setVisible] = useState<Visible>({ columns: 1, from: 0, to: 0 });
  useLayoutEffect(() => {
    const look = () => {
      if (!board.current) return;
      const letter = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
      const { top, width } = board.current.getBoundingClientRect();
      const now = visibleCards({
        above: -top / letter,
        height: innerHeight / letter,
        width: width / letter,
      });
      setVisible(before => (same(before, now) ? before : now));
    };
    look();
    addEventListener('scroll', look, { passive: true });
    addEventListener('resize', look);
    return () => {
      removeEventListener('scroll', look);
      removeEventListener('resize', look);
    };
  }, []);
  useEffect(() => {
    if (to >= notes.length) desk.readOn();
  }, [to, notes]);
  return (
    <main ref={board} style={{ '--columns': columns, '--rows': Math.ceil(notes.length / columns) }}>
      {notes.slice(from, to).map((note, index) => (
        <NoteCard
          key={note.id}
          note={note}
          row={Math.floor((from + index) / columns)}
          column={(from + index) % columns}
          onFocused={note.id === fresh ? onFocused : null}
        />
      ))}
    </main>
  );
}

function same(one: Visible, other: Visible): boolean {
  return one.columns === other.columns && one.from === other.from && one.to === other.to;
}

/** Since when the workspace stands on this computer, as its session says. */
function Since({ connected }: { readonly connected: boolean }) {
  const [createdAt, setCreatedAt] = useState<string | null>(null);
  useEffect(() => {
    if (!connected || createdAt) return;
    session().then(
      open => setCreatedAt(open?.createdAt ?? null),
      () => {},
    );
  }, [connected, createdAt]);
  const date =
    createdAt && new Date(createdAt).toLocaleDateString(numberLocale(lang), { dateStyle: 'long' });
  return <p class="since">{date && texts.since.replace('{date}', date)}</p>;
}

interface NoteCardProps {
  readonly note: Note;
  readonly row: number;
  readonly column: number;
  /** Takes the focus and tells so, once. */
  readonly onFocused: (() => void) | null;
}

function NoteCard({ note, row, column, onFocused }: NoteCardProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    if (!onFocused) return;
    field.current?.focus();
    onFocused();
  }, [onFocused]);
  return (
    <article class="note" style={{ '--row': row, '--column': column }}>
      {/* The hidden copy of the text gives the field its height while the person writes in it. */}
      <div class="grows" data-text={`${note.text}\n`}>
        <textarea
          dir={note.text === '' ? undefined : 'auto'}
          aria-label={texts.note}
          placeholder={texts.writeHere}
          maxLength={MAX_NOTE_LENGTH}
          value={note.text}
          ref={field}
          onInput={({ currentTarget }) => desk.write(note.id, currentTarget.value)}
        />
      </div>
      <button
        type="button"
        class="delete"
        title={texts.deleteNote}
        aria-label={texts.deleteNote}
        onClick={() => desk.remove(note.id)}
      >
        ×
      </button>
    </article>
  );
}

// What was typed last is kept even when the window closes at once.
addEventListener('pagehide', desk.flush);
document.addEventListener('visibilitychange', () => document.hidden && desk.flush());
followNotes(desk);
render(<Desktop />, document.body);
