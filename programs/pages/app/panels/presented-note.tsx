/*
 * Shows the text of the note named in the address, or of the first note when none is named, and
 * follows its changes.
 */
import { useEffect } from 'preact/hooks';
import type { NotesDesk } from '../notes/notes-desk.ts';
import { ownDirection } from '../typing/lines-side.ts';
import { useChanges } from '../use-changes.ts';

/** One note for people to read, as it is being written. */
export function PresentedNote({ notes: desk }: { readonly notes: NotesDesk }) {
  useChanges(desk.onChange);
  const asked = new URLSearchParams(location.search).get('note');
  const { notes } = desk.view();
  const note = asked ? notes.find(({ id }) => id === asked) : notes[0];
  const text = note?.text ?? '';
  // Without a dependency list this runs after each rendering, so reading goes on until the note is
  // found.
  useEffect(() => {
    if (note === undefined) desk.readOn();
  });
  return (
    <article class="presented-note" {...ownDirection(text)}>
      {text}
    </article>
  );
}
