/** By how much a field's text grows with what is about to be typed, pasted or dropped there. */
export function addedLetters({ data, dataTransfer, inputType, currentTarget }: InputEvent): number {
  if (!inputType.startsWith('insert') || !(currentTarget instanceof HTMLTextAreaElement)) return 0;
  const { selectionStart, selectionEnd } = currentTarget;
  const added = data ?? dataTransfer?.getData('text/plain') ?? '\n';
  return added.replaceAll('\r\n', '\n').length - (selectionEnd - selectionStart);
}
