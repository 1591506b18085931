/** Else all of the page would be selected, and what comes there later be marked too. */
export function selectReadTextAlone(): void {
  document.addEventListener('selectstart', event => {
    if (event.target !== document.body) return;
    event.preventDefault();
    const read = document.querySelector('.front :is(pre, .presented-note)');
    if (read) getSelection()?.selectAllChildren(read);
  });
}
