import { isLetterKeyInput, pressOf } from '../../../../src/shared/key-press.ts';

/** Whether the letter is pressed with Ctrl, or with the key that a Mac has in its place. */
export function isCommand(event: KeyboardEvent, letter: string, { shift = false } = {}): boolean {
  const press = pressOf(event);
  const isHeld = (press.control || press.meta) && !press.alt && press.shift === shift;
  return isHeld && isLetterKeyInput(press, letter);
}
