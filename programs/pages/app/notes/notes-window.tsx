import { useContext, useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { numberLocale } from '../../../../src/shared/interface-language.ts';
import { record, text, whole } from '../../../../src/shared/strict-read.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { isNote } from '../../../shared/notes.ts';
import { Act } from '../desk/acts.tsx';
import { InFront } from '../desk/desk-window.tsx';
import { useKeptKeyboard } from '../desk/kept-keyboard.ts';
import { Menu } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { isModalOpen } from '../desk/question.tsx';
import { useRoomKeys } from '../desk/room-keys.ts';
import { lastWritten, useWrittenBefore, type Written } from '../desk/written.ts';
import { printText } from '../paper/printed.tsx';
import { isCommand } from '../typing/pressed.ts';
import { useChanges } from '../use-changes.ts';
import { wanted } from '../wanted.ts';
import { windowMemory } from '../window-memory.ts';
import { filled, language, texts } from '../words.ts';
import type { Workspace } from '../workspace.ts';
import { firstLines } from './first-lines.ts';
import { NotesBoard, type NotesBoardProps } from './notes-board.tsx';
import type { DeskView, NotesDesk } from './notes-desk.ts';

/** With the place in it that was found. */
export const wantedNote = wanted('notes', record({ note: isNote, at: whole(0) }));

const memory = windowMemory(sessionStorage, 'note-in-hand', text(40, { least: 0 }));
export const noteInHand = () => memory.read() ?? '';
/** In another window they had one in hand last, or none. */
export const takeFromElsewhere = ({ text, isClosed }: Written) =>
  memory.write(isClosed ? '' : text);

interface NotesWindowProps {
  readonly notes: NotesDesk;
  readonly session: Workspace['session'];
  readonly actsFor: NotesBoardProps['actsFor'];
}

export function NotesWindow({ notes: desk, session, actsFor }: NotesWindowProps) {
  const [inHand, setInHand] = useState(noteInHand);
  useChanges(desk.onChange);
  const { notes, state, offersUndo, deleted } = desk.view();
  // The page is loaded anew when a part of the workspace had to start again.
  useLayoutEffect(() => memory.write(inHand), [inHand]);
  const [found, setFound] = useState<NotesBoardProps['found']>(null);
  wantedNote.use(({ note, at }) => {
    desk.bring(note);
    // It comes in place of the one from before a lock.
    lastWritten.close('notes');
    setFound({ at });
    setInHand(note.id);
  });
  const takeInHand = (id: string) => {
    if (id === '') lastWritten.close('notes');
    setFound(null);
    setInHand(id);
  };
  const restore = (chosen?: string) => {
    const id = desk.restore(chosen);
    if (id !== null) takeInHand(id);
  };
  const undo = () => restore();
  const place = useRef<HTMLElement>(null);
  // An open note takes the keyboard, which belongs to the room in front.
  const isInFront = useContext(InFront);
  // As long as it is offered nothing was written since: first, or another note would lose its last line.
  useEffect(() => {
    if (!offersUndo || !isInFront) return;
    const hear = (event: KeyboardEvent) => {
      // A fast hand may have written since this was drawn.
      if (!isCommand(event, 'z') || isModalOpen() || !desk.view().offersUndo) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!event.repeat) undo();
    };
    addEventListener('keydown', hear, { capture: true });
    return () => removeEventListener('keydown', hear, { capture: true });
  }, [offersUndo, isInFront]);
  useWrittenBefore('notes', ({ text }) => setInHand(text), isInFront);
  const offer = useRef<HTMLButtonElement>(null);
  // The keyboard went with the note.
  useKeptKeyboard(offer, notes);
  const add = () => {
    setInHand(desk.add());
    // Where it was open already, the keyboard comes back to it.
    setFound({ at: 0 });
  };
  useRoomKeys(place, {
    // In an open note it is about that one alone: whoever pressed it once too often would write in another.
    z: () => notes.some(({ id }) => id === inHand) || undo(),
    n: add,
    p: () => printText(notes.find(({ id }) => id === inHand)?.text ?? ''),
    // All is kept without being asked for.
    s: () => void desk.flush().then(() => tell(texts.kept)),
  });
  return (
    <div class="notes-room">
      <header ref={place}>
        {offersUndo && (
          <div class="undo" role="status">
            {texts.deleted}
            <button
              ref={offer}
              type="button"
              aria-label={`${texts.deleted} ${texts.undo}`}
              // The key that deleted the note, held a little long, would bring it back.
              onKeyDown={event => event.repeat && event.preventDefault()}
              onClick={undo}
            >
              {texts.undo}
            </button>
          </div>
        )}
        <Since session={session} connected={state !== 'connecting'} />
        <Lamp state={state} />
        {/* Beside the offer to bring the last one back it is for the others. */}
        {deleted.length > (offersUndo ? 1 : 0) && (
          <Menu
            class="restore"
            entries={() => [
              deleted.map(({ id, text }) => ({
                id,
                name: firstLines(text).join('\n') || texts.note,
                act: () => restore(id),
              })),
            ]}
          >
            {texts.restoreNote}
          </Menu>
        )}
        <Act look="primary" name={texts.newNote} act={add} />
      </header>
      {notes.length === 0 && state !== 'connecting' && <p class="nothing">{texts.nothing}</p>}
      <NotesBoard {...{ desk, inHand, found, actsFor }} onInHand={takeInHand} />
    </div>
  );
}

const STEADY_MS = 1_000;

/** All is kept twice a second: a lamp that said so each time would blink beside whoever writes. */
function Lamp({ state }: Pick<DeskView, 'state'>) {
  const [shown, setShown] = useState(state);
  useEffect(
    () => systemClock.after(state === 'kept' ? STEADY_MS : 0, () => setShown(state)),
    [state],
  );
  const isTrouble = shown === 'notKept' || shown === 'noRoom';
  return (
    // Read out only where it matters.
    <output class={`lamp state ${shown}`} aria-live={isTrouble ? 'polite' : 'off'}>
      {texts[shown]}
    </output>
  );
}

/** Since when the workspace stands on this computer, as its session says. */
function Since({
  session,
  connected,
}: Pick<NotesWindowProps, 'session'> & { readonly connected: boolean }) {
  const [createdAt, setCreatedAt] = useState<string | null>(null);
  useEffect(() => {
    if (!connected || createdAt) return;
    session().then(
      open => setCreatedAt(open?.createdAt ?? null),
      () => {},
    );
  }, [connected, createdAt]);
  const date =
    createdAt &&
    new Date(createdAt).toLocaleDateString(numberLocale(language), { dateStyle: 'long' });
  return <p class="since">{date && filled(texts.since, { date })}</p>;
}
