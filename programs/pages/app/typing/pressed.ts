import { isLetterKeyInput, type KeyPress } from '../../../../src/shared/key-press.ts';

export function pressOf(event: KeyboardEvent): KeyPress {
  const { key, code, ctrlKey: control, altKey: alt, shiftKey: shift, metaKey: meta } = event;
  return { key, code, control, alt, shift, meta, composing: event.isComposing };
}

/** Whether the letter is pressed with Ctrl, or with the key that a Mac has in its place. */
export function isCommand(event: KeyboardEvent, letter: string, { shift = false } = {}): boolean {
  const press = pressOf(event);
  const isHeld = (press.control || press.meta) && !press.alt && press.shift === shift;
  return isHeld && isLetterKeyInput(press, letter);
}
