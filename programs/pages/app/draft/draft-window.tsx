/*
 * Shows the draft in a text field, with a button that turns it into notes and a menu of acts for
 * its text. The draft object owns the text: typing goes to draft.write, and its change event
 * brings the new text back into the field. Until the draft has been read the field is read-only,
 * and the caret is put back only after that.
 */
import { useRef, useState } from 'preact/hooks';
import { MAX_NOTE_LENGTH } from '../../../shared/notes.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { useRoomKeys } from '../desk/room-keys.ts';
import { useCaret, useWrittenBefore, type Written } from '../desk/written.ts';
import { printHere } from '../paper/text-acts.ts';
import { TextMenu } from '../paper/text-menu.tsx';
import { ownDirection } from '../typing/lines-side.ts';
import { useChanges } from '../use-changes.ts';
import { filled, texts } from '../words.ts';
import type { Draft } from './draft.ts';
import { noteParts } from './note-parts.ts';

interface DraftWindowProps {
  /**
   * Owned by the caller, so the text outlives this component.
   */
  readonly draft: Draft;
  /** Ends when its notes are kept. */
  readonly keep: () => Promise<void>;
  readonly actsFor: (text: string) => readonly MenuEntry[];
}

export function DraftWindow({ draft, keep, actsFor }: DraftWindowProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  useChanges(draft.onChange);
  // Keeps a second press from making the same notes twice while the first is still under way.
  const [isKeeping, setKeeping] = useState(false);
  const text = draft.text();
  useRoomKeys(field, {
    p: () => printHere(text),
    // All is kept without being asked for.
    s: () => void draft.hold().then(() => tell(texts.kept)),
  });
  useCaret(field, 'draft', 'draft');
  // Start and end are the same, so this places a caret and selects nothing.
  const goOn = ({ at }: Written) => {
    field.current?.setSelectionRange(at, at);
    // A window behind another must not take the keyboard from the one in front.
    if (!field.current?.closest('.front')) return;
    // The browser scrolls to the caret only where the keyboard comes into the field.
    field.current.blur();
    field.current.focus();
  };
  // Before the draft is read the field is empty, and the browser would cut any position down to 0.
  useWrittenBefore('draft', goOn, draft.isRead());
  // A text too long for one note is divided, and the button says beforehand how many notes it will
  // become.
  const count = noteParts(text, MAX_NOTE_LENGTH).length;
  return (
    <div class="draft-room">
      <textarea
        ref={field}
        data-first
        class="typed"
        {...ownDirection(text)}
        aria-label={texts.draft}
        placeholder={texts.draftIsNoNote}
        readOnly={!draft.isRead()}
        value={text}
        onInput={({ currentTarget }) => draft.write(currentTarget.value)}
      />
      <div class="buttons">
        <button
          type="button"
          class="primary"
          disabled={draft.isEmpty() || isKeeping}
          onClick={() => {
            setKeeping(true);
            // Also runs when keeping fails, so the button can be used again.
            void keep().finally(() => setKeeping(false));
            // The button goes out of use, and would take the keyboard with it.
            field.current?.focus();
          }}
        >
          {count === 1 ? texts.keepAsNote : filled(texts.keepAsNotes, { count })}
        </button>
        <TextMenu name={texts.draft} acts={actsFor(text)} />
      </div>
    </div>
  );
}
