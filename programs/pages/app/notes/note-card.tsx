import type { TargetedKeyboardEvent } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { numberLocale } from '../../../../src/shared/interface-language.ts';
import { MAX_NOTE_LENGTH, type Note } from '../../../shared/notes.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { walk } from '../desk/onwards.ts';
import { ask } from '../desk/question.tsx';
import { Tool } from '../desk/tool.tsx';
import { lastWritten, useCaret } from '../desk/written.ts';
import { TextMenu } from '../paper/text-menu.tsx';
import { addedLetters } from '../typing/added-letters.ts';
import { ownDirection } from '../typing/lines-side.ts';
import { withWholeNumbers } from '../typing/whole-numbers.ts';
import { filled, language, texts } from '../words.ts';
import { firstLines } from './first-lines.ts';
import type { NotesDesk } from './notes-desk.ts';

export interface NoteCardProps {
  readonly desk: NotesDesk;
  readonly note: Note;
  readonly row: number;
  readonly column: number;
  /** So many stand side by side. */
  readonly columns: number;
  /** Tab comes to this card, from which the arrows lead to the others. */
  readonly isReached: boolean;
  readonly onReach: () => void;
  /** The person has it in hand: it lies as a sheet over the others, with all its text. */
  readonly isOpen: boolean;
  readonly onOpen: () => void;
  readonly onClose: () => void;
  /** Where in the note in hand to go on, once for each time that it was looked for. */
  readonly found: { readonly at: number } | null;
  readonly actsFor: (text: string) => readonly MenuEntry[];
}

const TOO_LONG = filled(texts.tooLongForNote, {
  count: MAX_NOTE_LENGTH.toLocaleString(numberLocale(language)),
});

/** So much fills a card, and the whole sheet: the browser needs to lay out no more to know it. */
const FILLING = 3_000;

export function NoteCard({
  desk,
  note,
  row,
  column,
  columns,
  isReached,
  onReach,
  isOpen,
  onOpen,
  onClose,
  found,
  actsFor,
}: NoteCardProps) {
  const card = useRef<HTMLElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  /** Which line, counted from one. */
  const pressed = useRef<number | null>(null);
  /** Whoever only passes by with Tab goes on with the next, and leaves no gap in the text. */
  const isWriting = useRef(false);
  const [isRefused, setRefused] = useState(false);
  const followCaret = useCaret(field, 'notes', note.id);
  const isLong = note.text.length > FILLING;
  const text = isOpen ? note.text : note.text.slice(0, FILLING);
  const open = () => isOpen || onOpen();
  useLayoutEffect(() => {
    if (!field.current) return;
    if (!isOpen) {
      field.current.scrollTop = 0;
      isWriting.current = false;
      setRefused(false);
      // It was opened over any of the others, as by a search.
      if (document.activeElement === card.current)
        card.current?.scrollIntoView({ block: 'nearest' });
      return;
    }
    const at =
      found?.at ??
      placeBehind(pressed.current, field.current) ??
      lastCaretIn(note) ??
      (isLong ? 0 : field.current.selectionEnd);
    pressed.current = null;
    // Nothing is selected: the next letter would take its place.
    field.current.setSelectionRange(at, at);
    // They go on here also if the page is loaded anew before they write.
    followCaret();
    bringCaretIntoSight(field.current);
  }, [isOpen, found]);
  const isFull = isOpen && (isRefused || note.text.length >= MAX_NOTE_LENGTH);
  // What says so takes its room from the text.
  useLayoutEffect(() => {
    if (isFull && field.current) bringCaretIntoSight(field.current);
  }, [isFull]);
  // Whoever uses the keyboard goes on from here, and not from the room's beginning.
  const close = () => {
    // What stays marked looks as if Delete took it alone, not the note.
    getSelection()?.removeAllRanges();
    card.current?.focus({ preventScroll: true });
    onClose();
  };
  return (
    <article
      ref={card}
      tabIndex={isReached && !isOpen ? 0 : -1}
      aria-label={(!isOpen && firstLines(text).join('\n')) || texts.note}
      class={`note ${isOpen ? 'open' : ''} ${isLong ? 'long' : ''}`}
      style={{ '--row': row, '--column': column }}
      // A press beside the text leaves the keyboard where it is.
      onMouseDown={event => event.target === field.current || event.preventDefault()}
      onKeyDown={event => {
        if (event.defaultPrevented) return;
        if (isOpen && event.key === 'Escape') close();
        if (event.target !== card.current) return;
        walk(event, columns);
        if (event.key === 'Delete') void remove(desk, note);
        if (event.key !== 'Enter') return;
        // Else it would begin a line in the text.
        event.preventDefault();
        field.current?.focus();
      }}
      // Below a hand that still presses, the text would move and be selected.
      onFocusIn={({ target, currentTarget }) => {
        onReach();
        if (target !== currentTarget && !currentTarget.matches(':active')) open();
      }}
    >
      {/* The hidden copy of a short text gives the field its height while the card is open. */}
      <div class="grows" data-text={isLong ? '' : `${text}\n`}>
        <textarea
          {...ownDirection(text)}
          tabIndex={isOpen ? 0 : -1}
          aria-label={texts.note}
          placeholder={texts.writeHere}
          maxLength={MAX_NOTE_LENGTH}
          // Only the note as it is can be written on.
          readOnly={!isOpen}
          value={isOpen ? text : withWholeNumbers(text)}
          ref={field}
          data-note={note.id}
          data-first={isOpen || undefined}
          onClick={({ currentTarget }) => {
            isWriting.current = true;
            if (isOpen) return;
            ignoreSecondPress();
            const { value, selectionEnd } = currentTarget;
            pressed.current = value.slice(0, selectionEnd).split('\n').length;
            onOpen();
          }}
          onKeyDown={event => {
            if (isWriting.current && isTab(event)) {
              event.preventDefault();
              writeGap(event.currentTarget);
            } else if (leavesEmptyLine(event)) event.preventDefault();
            else if (event.key !== 'Escape') open();
          }}
          onBeforeInput={event => {
            // The browser would take as much of a paste as there is room for.
            const isTooLong = addedLetters(event) > MAX_NOTE_LENGTH - note.text.length;
            // Nothing, or a picture, would only delete what is marked.
            const isEmpty = event.inputType === 'insertFromPaste' && !event.data;
            if (isTooLong || isEmpty) event.preventDefault();
            setRefused(isTooLong && note.text.length < MAX_NOTE_LENGTH);
          }}
          onInput={({ currentTarget }) => {
            // Also by undoing it becomes shorter.
            setRefused(false);
            isWriting.current = true;
            desk.write(note.id, currentTarget.value);
          }}
        />
      </div>
      {isFull && (
        <p class="full" role="status">
          {isRefused ? TOO_LONG : texts.full}
        </p>
      )}
      <div class="note-acts">
        {isOpen && <TextMenu name={texts.note} acts={actsFor(note.text)} />}
        <Tool
          class="delete"
          name={texts.deleteNote}
          hasKey={!isOpen}
          // By the second click of a double click another note lies there.
          act={({ detail }) => detail < 2 && void remove(desk, note)}
          drawn="M1.5 3h9M4.5 3V1.5h3V3M2.5 3l.6 7.5h5.8L9.5 3M5 5v3.5M7 5v3.5"
          size={12}
        />
        {isOpen && <Tool name={texts.close} act={close} drawn="M2.5 2.5l7 7m0-7l-7 7" size={12} />}
      </div>
    </article>
  );
}

/** The browser does so only where the keyboard comes into the field. */
function bringCaretIntoSight(field: HTMLTextAreaElement) {
  field.blur();
  if (field.closest('.front')) field.focus();
}

type Field = HTMLTextAreaElement;

const isTab = ({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  key === 'Tab' && !(shiftKey || ctrlKey || altKey || metaKey);

/** From there the browser goes to another line of a Hebrew or Arabic text, or to its end. */
function leavesEmptyLine({ key, ctrlKey, metaKey, currentTarget }: TargetedKeyboardEvent<Field>) {
  const { value, selectionStart, selectionEnd } = currentTarget;
  const around = value.slice(Math.max(selectionStart - 1, 0), selectionEnd + 1);
  const isEmpty = selectionStart === selectionEnd && /^\n*$/.test(around);
  return isEmpty && (key === 'Home' || key === 'End') && !ctrlKey && !metaKey;
}

function writeGap(field: Field) {
  const typed = { inputType: 'insertText', data: '\t', bubbles: true, cancelable: true };
  // The browser sends this one only for what it typed itself, and the steps of undo begin with it.
  if (field.dispatchEvent(new InputEvent('beforeinput', typed)))
    document.execCommand('insertText', false, '\t');
}

const LINE = 60;
const FEW_LINES = 4;

/** What took its time to write is gone once the workspace locks. */
async function remove(desk: NotesDesk, { id, text }: Note) {
  const lines = text
    .trim()
    .split('\n')
    .map(line => Math.ceil(line.length / LINE));
  const isShort = lines.reduce((sum, more) => sum + more) <= FEW_LINES;
  const answers = { keep: texts.keepFile, delete: texts.deleteFile };
  const name = firstLines(text).join(' · ');
  const message = filled(texts.deleteNoteQuestion, { name });
  if (isShort || (await ask({ message, answers, escape: 'keep' })) === 'delete') desk.remove(id);
}

/** That of a double click: by then the note lies elsewhere, and its cross or its menu may lie here. */
function ignoreSecondPress() {
  const ignore = (press: MouseEvent) => {
    if (press.detail < 2) return;
    press.preventDefault();
    press.stopPropagation();
  };
  addEventListener('mousedown', ignore, { capture: true, once: true });
  addEventListener('click', ignore, { capture: true, once: true });
}

/**
 * That of the text or, where the sheet does not show all of it, of the line that was pressed: within a
 * word or a sum, what they write next would spoil it.
 */
function placeBehind(
  pressed: number | null,
  { value, scrollHeight, clientHeight }: HTMLTextAreaElement,
): number | null {
  if (pressed === null) return null;
  const isWhole = scrollHeight <= clientHeight;
  return isWhole ? value.length : value.split('\n', pressed).join('\n').length;
}

/** Where the person wrote last, if it was in this note. */
function lastCaretIn({ id, text }: Note): number | null {
  const last = lastWritten.in('notes');
  if (last?.text !== id) return null;
  return last.behind === undefined ? last.at : Math.max(0, text.length - last.behind);
}
