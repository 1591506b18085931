import { putOnSheets } from '../paper/printed.tsx';

/** A table that is wider than this on the screen does not fit a printed page. */
const MAX_WIDTH = 1_000;

/** Prepares the shown file for printing. The program itself prints a PDF file. */
export function prepareForPrinting(): void {
  const shown = document.querySelector('.file-page > :is(pre, .shown-picture)');
  const picture = shown?.querySelector('img');
  if (picture) putOnSheets({ picture: picture.src });
  if (!(shown instanceof HTMLPreElement)) return;
  const table = shown.querySelector('table');
  if (table === null) {
    putOnSheets({ text: shown.textContent });
    return;
  }
  // The message below the table is printed too.
  const rows = [...shown.querySelectorAll('tr, p')];
  putOnSheets({
    rows: rows.map(row => [...row.childNodes].map(({ textContent }) => textContent ?? '')),
    isWide: table.offsetWidth > MAX_WIDTH,
  });
}
