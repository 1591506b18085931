/**
 * The engine tells where the caret stands before it tells of the field, at which screen readers say
 * nothing. A field whose role changes is new to them, with its caret.
 */
export function letFieldsBeHeard(): void {
  const beNew = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement) || !target.matches('input, textarea')) return;
    target.setAttribute('role', 'searchbox');
    target.removeAttribute('role');
  };
  addEventListener('focus', beNew, { capture: true });
}
