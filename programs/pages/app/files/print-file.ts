import { putOnSheets } from '../paper/printed.tsx';

/** A table that is wider than this on the screen does not fit a printed page. */
const MAX_WIDTH = 1_000;

/**
 * Sets what is printed for a text or a table. Other files need no preparation: a picture is printed
 * as the page shows it, and the app prints PDF files itself.
 */
export function prepareForPrinting(): void {
  const text = document.querySelector<HTMLElement>('.file-page > pre');
  const table = text?.querySelector('table');
  if (!text) return;
  if (!table) {
    putOnSheets({ text: text.textContent });
    return;
  }
  // Also prints the paragraph below the table, which says that only the beginning of the file is
  // shown.
  const rows = [...text.querySelectorAll('tr, p')];
  putOnSheets({
    rows: rows.map(row => [...row.childNodes].map(({ textContent }) => textContent ?? '')),
    isWide: table.offsetWidth > MAX_WIDTH,
  });
}
