import type { Clock } from '../../../../src/shared/timers.ts';
import type { KeptTyping } from './kept-typing.ts';
import { isCommand } from './pressed.ts';
import { type TypedChanges, typedChanges } from './typed-changes.ts';

type Field = HTMLTextAreaElement | HTMLInputElement;
type Way = 'undo' | 'redo';

const WAYS: Readonly<Record<string, Way>> = { historyUndo: 'undo', historyRedo: 'redo' };
const WHOLE_STEPS = ['insertFromPaste', 'insertFromDrop', 'deleteByCut'];

/**
 * Takes back what was typed in the field that the person is in, and nothing elsewhere. The browser's
 * own undo knows one row of steps for the whole page: it would change a text that nobody looks at.
 */
export function undoInField(kept: Pick<KeptTyping, 'in'>, clock: Clock): void {
  const typed = new WeakMap<Field, TypedChanges>();
  let before = '';

  function typedIn(field: Field): TypedChanges {
    const { note } = field.dataset;
    if (note !== undefined) return kept.in(note);
    const changes = typed.get(field) ?? typedChanges(clock);
    typed.set(field, changes);
    return changes;
  }
  function take(way: Way, target: EventTarget | null): boolean {
    const field = fieldOf(target);
    const change = field && !field.readOnly ? typedIn(field)[way](field.value) : null;
    if (!field || !change) return false;
    const { at, removed, inserted } = change;
    field.setRangeText(inserted, at, at + removed.length, 'end');
    const inputType = way === 'undo' ? 'historyUndo' : 'historyRedo';
    field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }));
    revealCaret(field);
    return true;
  }

  // A menu may ask for it too.
  addEventListener(
    'beforeinput',
    event => {
      const way = WAYS[event.inputType];
      if (way === undefined) before = fieldOf(event.target)?.value ?? '';
      else {
        event.preventDefault();
        take(way, event.target);
      }
    },
    true,
  );
  addEventListener(
    'input',
    event => {
      const field = fieldOf(event.target);
      if (!field || !(event instanceof InputEvent) || event.inputType in WAYS) return;
      const isWhole = WHOLE_STEPS.includes(event.inputType);
      typedIn(field).typed(before, field.value, { isWhole, caret: field.selectionEnd ?? 0 });
    },
    true,
  );
  // A hand that slips would move it into another text, from which one undo takes it away for good.
  addEventListener('dragstart', event => fieldOf(event.target) && event.preventDefault());
  addEventListener('keydown', event => {
    const way = wayOf(event);
    if (way === null) return;
    event.preventDefault();
    // Who listens besides has something to take back where nothing was typed.
    if (take(way, event.target)) event.stopImmediatePropagation();
  });
}

function wayOf(event: KeyboardEvent): Way | null {
  if (isCommand(event, 'z')) return 'undo';
  return isCommand(event, 'z', { shift: true }) || isCommand(event, 'y') ? 'redo' : null;
}

function fieldOf(target: EventTarget | null): Field | null {
  const isField = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement;
  return isField && target.selectionStart !== null ? target : null;
}

/** The browser scrolls to the caret where the keyboard comes into the field. */
function revealCaret(field: Field) {
  const caret = field.selectionEnd;
  field.blur();
  field.focus();
  // Some fields are marked whole as they get it.
  field.setSelectionRange(caret, caret);
}
