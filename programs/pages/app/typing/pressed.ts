import { isLetterKeyInput, pressOf } from '../../../../src/shared/key-press.ts';

/** Whether the letter is pressed with Ctrl, or with the key that a Mac has in its place. */
export function isCommand(event: KeyboardEvent, letter: string, { shift = false } = {}): boolean {
  const press = pressOf(event);
  const isHeld = (press.control || press.meta) && !press.alt && press.shift === shift;
  // With Shift many an Arabic key types a sign.
  const isSign = shift && !/\p{L}/u.test(press.key) && press.code === `Key${letter.toUpperCase()}`;
  return isHeld && (isSign || isLetterKeyInput(press, letter));
}
