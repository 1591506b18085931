import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { areAlike } from '../../../../src/shared/record-of.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { drawnPlaces, type Visible, visibleCards, wayDown } from './board.ts';
import { NoteCard, type NoteCardProps } from './note-card.tsx';
import type { NotesDesk } from './notes-desk.ts';

export interface NotesBoardProps {
  readonly desk: NotesDesk;
  /** The note that has the focus, or is to take it; empty: none. */
  readonly inHand: string;
  readonly onInHand: (id: string) => void;
  readonly found: NoteCardProps['found'];
  /** What can be done with a note's text besides. */
  readonly actsFor: (text: string) => readonly MenuEntry[];
}

/** All notes have their place here; only those on the screen are drawn, and the one for the keyboard. */
export function NotesBoard({ desk, inHand, onInHand, found, actsFor }: NotesBoardProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const board = useRef<HTMLDivElement>(null);
  const [visible, setVisible] = useState<Visible>({ columns: 1, first: 0, from: 0, to: 0 });
  const scrolled = useRef(0);
  const { notes } = desk.view();
  const { columns, to } = visible;
  const open = notes.findIndex(({ id }) => id === inHand);
  const [last, setLast] = useState('');
  const lastReached = notes.findIndex(({ id }) => id === (inHand || last));
  /** The one stop for Tab among all cards. */
  const reached = lastReached < 0 ? visible.first : lastReached;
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
      setVisible(before => (areAlike(before, now) ? before : now));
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
    <div class="notes-board">
      <div ref={scroller}>
        <div
          ref={board}
          style={{ '--columns': columns, '--rows': Math.ceil(notes.length / columns) }}
          onFocusOut={({ currentTarget, relatedTarget }) => {
            // A press beside it. While the person looks something up elsewhere, it stays open.
            const isRoom = relatedTarget === currentTarget.closest('section');
            const isCard = relatedTarget instanceof Element && relatedTarget.matches('.note');
            if (isRoom || isCard) onInHand('');
          }}
        >
          {drawnPlaces(visible, reached, notes.length).map(place => {
            const note = notes[place];
            return (
              note && (
                <NoteCard
                  key={note.id}
                  desk={desk}
                  note={note}
                  row={Math.floor(place / columns)}
                  column={place % columns}
                  columns={columns}
                  isReached={place === reached}
                  onReach={() => setLast(note.id)}
                  isOpen={place === open}
                  onOpen={() => onInHand(note.id)}
                  onClose={() => onInHand('')}
                  found={found}
                  actsFor={actsFor}
                />
              )
            );
          })}
        </div>
      </div>
    </div>
  );
}

function letterHeight(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
}
