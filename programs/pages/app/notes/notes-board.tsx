import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { MAX_NOTE_LENGTH, type Note } from '../../../shared/notes.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { lastWritten, useCaret } from '../desk/written.ts';
import { TextMenu } from '../paper/text-menu.tsx';
import { addedLetters } from '../typing/added-letters.ts';
import { ownDirection } from '../typing/lines-side.ts';
import { texts } from '../words.ts';
import { drawnPlaces, type Visible, visibleCards, wayDown } from './board.ts';
import type { NotesDesk } from './notes-desk.ts';

export interface NotesBoardProps {
  readonly desk: NotesDesk;
  /** The note that has the focus, or is to take it; empty: none. */
  readonly inHand: string;
  readonly onInHand: (id: string) => void;
  /** The line by which the note in hand was found; empty: it was not looked for. */
  readonly found: string;
  /** What can be done with a note's text besides. */
  readonly actsFor: (text: string) => readonly MenuEntry[];
  /** What stands above the notes, and is scrolled with them. */
  readonly children: ComponentChildren;
}

/** All notes have their place here; only those on the screen are drawn, and the one in hand. */
export function NotesBoard({ desk, inHand, onInHand, found, actsFor, children }: NotesBoardProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const board = useRef<HTMLElement>(null);
  const [visible, setVisible] = useState<Visible>({ columns: 1, first: 0, from: 0, to: 0 });
  const scrolled = useRef(0);
  const { notes } = desk.view();
  const { columns, to } = visible;
  const open = notes.findIndex(({ id }) => id === inHand);
  useLayoutEffect(() => {
    const room = scroller.current;
    if (!room) return;
    const look = () => {
      if (!board.current) return;
      scrolled.current = room.scrollTop;
      const letter = letterHeight();
      const { top, width } = board.current.getBoundingClientRect();
      const now = visibleCards({
        above: (room.getBoundingClientRect().top - top) / letter,
        height: room.clientHeight / letter,
        width: width / letter,
      });
      setVisible(before => (same(before, now) ? before : now));
    };
    look();
    room.addEventListener('scroll', look, { passive: true });
    const resized = new ResizeObserver(look);
    resized.observe(room);
    return () => {
      room.removeEventListener('scroll', look);
      resized.disconnect();
    };
  }, []);
  // What the person has before them stays there when the window gets wider or narrower.
  const before = useRef(visible);
  useLayoutEffect(() => {
    const isOpenSeen = open >= before.current.from && open < before.current.to;
    const way = wayDown(isOpenSeen ? open : before.current.first, before.current, visible);
    before.current = visible;
    // From where it was before the board changed its length.
    if (way !== 0) scroller.current?.scrollTo({ top: scrolled.current + way * letterHeight() });
  }, [visible]);
  useEffect(() => {
    if (to >= notes.length) desk.readOn();
  }, [to, notes]);
  return (
    <div ref={scroller} class="notes-room">
      {children}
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
                desk={desk}
                note={note}
                row={Math.floor(place / columns)}
                column={place % columns}
                isOpen={place === open}
                onOpen={() => onInHand(note.id)}
                found={found}
                actsFor={actsFor}
              />
            )
          );
        })}
      </main>
    </div>
  );
}

function same(one: Visible, other: Visible): boolean {
  return one.columns === other.columns && one.first === other.first && one.to === other.to;
}

function letterHeight(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
}

interface NoteCardProps {
  readonly desk: NotesDesk;
  readonly note: Note;
  readonly row: number;
  readonly column: number;
  /** The person has it in hand: it shows all its text. */
  readonly isOpen: boolean;
  readonly onOpen: () => void;
  readonly found: string;
  readonly actsFor: NotesBoardProps['actsFor'];
}

function NoteCard({ desk, note, row, column, isOpen, onOpen, found, actsFor }: NoteCardProps) {
  const card = useRef<HTMLElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const [isRefused, setRefused] = useState(false);
  useCaret(field, 'notes', note.id);
  useLayoutEffect(() => {
    if (!field.current) return;
    if (!isOpen) field.current.scrollTop = 0;
    else if (!card.current?.contains(document.activeElement)) {
      const caret = caretIn(note, found);
      // Nothing is selected: the next letter would take its place.
      if (caret !== null) field.current.setSelectionRange(caret, caret);
      field.current.focus();
    }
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
          {...ownDirection(note.text)}
          aria-label={texts.note}
          placeholder={texts.writeHere}
          maxLength={MAX_NOTE_LENGTH}
          value={note.text}
          ref={field}
          onBeforeInput={event => {
            // The browser would take as much of a paste as there is room for.
            const isTooLong = addedLetters(event) > MAX_NOTE_LENGTH - note.text.length;
            if (isTooLong) event.preventDefault();
            setRefused(isTooLong && note.text.length < MAX_NOTE_LENGTH);
          }}
          onInput={({ currentTarget }) => desk.write(note.id, currentTarget.value)}
        />
      </div>
      {isOpen && (isRefused || note.text.length >= MAX_NOTE_LENGTH) && (
        <p class="full" role="status">
          {isRefused ? texts.tooLongForNote : texts.full}
        </p>
      )}
      {isOpen && <TextMenu name={texts.note} acts={actsFor(note.text)} />}
      <button
        type="button"
        class="delete"
        title={texts.deleteNote}
        aria-label={texts.deleteNote}
        // By the second click of a double click another note lies there.
        onClick={({ detail }) => detail < 2 && desk.remove(note.id)}
      >
        ×
      </button>
    </article>
  );
}

/** Behind the line by which it was found, or where the person wrote last. */
function caretIn({ id, text }: Note, found: string): number | null {
  const line = found === '' ? -1 : text.indexOf(found);
  if (line >= 0) return line + found.length;
  const last = lastWritten.in('notes');
  return last?.text === id ? last.at : null;
}
