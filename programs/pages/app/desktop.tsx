import { render } from 'preact';
import { useEffect, useLayoutEffect, useReducer, useRef, useState } from 'preact/hooks';
import { isInterfaceLanguage, numberLocale } from '../../../src/shared/interface-language.ts';
import { systemClock } from '../../../src/shared/timers.ts';
import { MAX_NOTE_LENGTH, type Note } from '../../shared/engine-calls.ts';
import { notesDesk } from './notes-desk.ts';
import { PAGE_TEXTS } from './page-texts.ts';
import { workspace } from './workspace.ts';

const { lang } = document.documentElement;
const texts = PAGE_TEXTS[isInterfaceLanguage(lang) ? lang : 'en'];

const { session, keepNote, followNotes } = workspace(systemClock, () =>
  location.replace('/sign-in'),
);
const desk = notesDesk({ keep: keepNote, clock: systemClock });

function Desktop() {
  const [, redraw] = useReducer<number, void>(count => count + 1, 0);
  const [fresh, setFresh] = useState('');
  // Not later than this: the first notes may be told before the page is painted.
  useLayoutEffect(() => desk.onChange(redraw), []);
  const { notes, state, deleted } = desk.view();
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
        <button type="button" class="primary" onClick={() => setFresh(desk.add())}>
          {texts.newNote}
        </button>
      </header>
      <main>
        {notes.length === 0 && state !== 'connecting' && <p class="nothing">{texts.nothing}</p>}
        {notes.map(note => (
          <NoteCard key={note.id} note={note} focused={note.id === fresh} />
        ))}
      </main>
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

function NoteCard({ note, focused }: { readonly note: Note; readonly focused: boolean }) {
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    if (focused) field.current?.focus();
  }, [focused]);
  return (
    <article class="note">
      {/* The hidden copy of the text gives the field its height. */}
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
followNotes(desk.told, desk.lost);
render(<Desktop />, document.body);
