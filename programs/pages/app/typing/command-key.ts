import { isLetterKeyInput } from '../../../../src/shared/key-press.ts';

/** Whether the letter is pressed with Ctrl, or with the key that a Mac has in its place. */
export function isCommand(event: KeyboardEvent, letter: string, { shift = false } = {}): boolean {
  const { key, code, ctrlKey, metaKey, altKey: alt, shiftKey, isComposing: composing } = event;
  const isHeld = (ctrlKey || metaKey) && !alt && shiftKey === shift;
  return isHeld && isLetterKeyInput({ key, code, alt, composing }, letter);
}
