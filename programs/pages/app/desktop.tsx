import { render } from 'preact';
import { useEffect, useLayoutEffect, useReducer, useRef, useState } from 'preact/hooks';
import { isInterfaceLanguage, numberLocale } from '../../../src/shared/interface-language.ts';
import { systemClock } from '../../../src/shared/timers.ts';
import { MAX_NOTE_LENGTH, type Note } from '../../shared/notes.ts';
import { drawnPlaces, type Visible, visibleCards, wayDown } from './board.ts';
import { notesDesk } from './notes-desk.ts';
import { bridge } from './page-bridge.ts';
import { PAGE_TEXTS } from './page-texts.ts';
import { workspace } from './workspace.ts';

const { lang } = document.documentElement;
const texts = PAGE_TEXTS[isInterfaceLanguage(lang) ? lang : 'en'];

const { session, keepNote, readNotes, followNotes } = workspace(systemClock, () =>
  location.replace('/sign-in'),
);
const desk = notesDesk({ keep: keepNote, read: readNotes, clock: systemClock });

const IN_HAND = 'note-in-hand';

function Desktop() {
  const [, redraw] = useReducer<number, void>(count => count + 1, 0);
  const [inHand, setInHand] = useState(sessionStorage.getItem(IN_HAND) ?? '');
  // Not later than this: the first notes may be told before the page is painted.
  useLayoutEffect(() => desk.onChange(redraw), []);
  const { notes, state, deleted } = desk.view();
  const undo = () => {
    if (!deleted) return;
    desk.restore();
    setInHand(deleted.id);
  };
  // The page is loaded anew when a part of the workspace had to start again.
  useEffect(() => sessionStorage.setItem(IN_HAND, inHand), [inHand]);
  useEffect(() => {
    if (!deleted) return;
    const listen = (event: KeyboardEvent) => {
      // In a note the same keys take back what was typed there.
      if (isUndo(event) && !(event.target instanceof HTMLTextAreaElement)) undo();
    };
    addEventListener('keydown', listen);
    return () => removeEventListener('keydown', listen);
  }, [deleted]);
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
        <button type="button" class="primary" onClick={() => setInHand(desk.add())}>
          {texts.newNote}
        </button>
      </header>
      {notes.length === 0 && state !== 'connecting' && <p class="nothing">{texts.nothing}</p>}
      <Board notes={notes} inHand={inHand} onInHand={setInHand} />
      {deleted && (
        <div class="undo" role="status">
          {texts.deleted}
          <button type="button" onClick={undo}>
            {texts.undo}
          </button>
        </div>
      )}
    </>
  );
}

/** The key's place too, for keyboards that write no Latin letters. */
function isUndo({ key, code, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && !shiftKey && (key === 'z' || code === 'KeyZ');
}

interface BoardProps {
  readonly notes: readonly Note[];
  /** The note that has the focus, or is to take it; empty: none. */
  readonly inHand: string;
  readonly onInHand: (id: string) => void;
}

/** All notes have their place here; only those on the screen are drawn, and the one in hand. */
function Board({ notes, inHand, onInHand }: BoardProps) {
  const board = useRef<HTMLElement>(null);
  const [visible, setVisible] = useState<Visible>({ columns: 1, first: 0, from: 0, to: 0 });
  const scrolled = useRef(0);
  const { columns, to } = visible;
  const open = notes.findIndex(({ id }) => id === inHand);
  useLayoutEffect(() => {
    const look = () => {
      if (!board.current) return;
      scrolled.current = scrollY;
      const letter = letterHeight();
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
  // What the person has before them stays there when the window gets wider or narrower.
  const before = useRef(visible);
  useLayoutEffect(() => {
    const isOpenSeen = open >= before.current.from && open < before.current.to;
    const way = wayDown(isOpenSeen ? open : before.current.first, before.current, visible);
    before.current = visible;
    // From where it was before the page changed its length.
    if (way !== 0) scrollTo({ top: scrolled.current + way * letterHeight() });
  }, [visible]);
  useEffect(() => {
    if (to >= notes.length) desk.readOn();
  }, [to, notes]);
  return (
    <main
      ref={board}
      style={{ '--columns': columns, '--rows': Math.ceil(notes.length / columns) }}
      onFocusOut={({ currentTarget, relatedTarget }) => {
        // While the person looks something up in another program, their note stays open.
        const next = relatedTarget ?? document.activeElement;
        if (!(next instanceof Node && currentTarget.contains(next))) onInHand('');
      }}
    >
      {drawnPlaces(visible, open, notes.length).map(place => {
        const note = notes[place];
        return (
          note && (
            <NoteCard
              key={note.id}
              note={note}
              row={Math.floor(place / columns)}
              column={place % columns}
              isOpen={place === open}
              onOpen={() => onInHand(note.id)}
            />
          )
        );
      })}
    </main>
  );
}

function same(one: Visible, other: Visible): boolean {
  return one.columns === other.columns && one.first === other.first && one.to === other.to;
}

function letterHeight(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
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
  /** The person has it in hand: it shows all its text. */
  readonly isOpen: boolean;
  readonly onOpen: () => void;
}

function NoteCard({ note, row, column, isOpen, onOpen }: NoteCardProps) {
  const card = useRef<HTMLElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    if (!field.current) return;
    if (!isOpen) field.current.scrollTop = 0;
    else if (!card.current?.contains(document.activeElement)) field.current.focus();
  }, [isOpen]);
  return (
    <article
      ref={card}
      class={isOpen ? 'note open' : 'note'}
      style={{ '--row': row, '--column': column }}
      onFocusIn={onOpen}
    >
      {/* The hidden copy of the text gives the field its height while the card is open. */}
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
      {isOpen && note.text.length >= MAX_NOTE_LENGTH && (
        <p class="full" role="status">
          {texts.full}
        </p>
      )}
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
addEventListener('pagehide', () => void desk.flush());
document.addEventListener('visibilitychange', () => document.hidden && void desk.flush());
bridge?.onWorkGuardCheck(async () => {
  await desk.flush();
  return true;
});
followNotes(desk);
render(<Desktop />, document.body);
