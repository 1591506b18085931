/** A press as the page itself would hear it. */
export type KeyPress = ReturnType<typeof pressOf>;

export function pressOf(event: KeyboardEvent) {
  const { key, code, ctrlKey: control, altKey: alt, shiftKey: shift, metaKey: meta } = event;
  return { key, code, control, alt, shift, meta, composing: event.isComposing };
}

/** On a keyboard that types no Latin letters the key counts by its place. */
export function isLetterKeyInput(
  { key, code, alt, composing }: Pick<KeyPress, 'key' | 'code' | 'alt' | 'composing'>,
  letter: string,
): boolean {
  if (key === letter || key === letter.toUpperCase()) return true;
  return (
    key !== '' &&
    !/[\p{Script=Latin}\p{ASCII}]/u.test(key) &&
    !alt &&
    !composing &&
    code === `Key${letter.toUpperCase()}`
  );
}
