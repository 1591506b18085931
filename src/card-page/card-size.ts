import { onSizeWanted } from '../shared/page-sizes.ts';

/** Lets the person draw the cards larger. */
export function followCardSize(): void {
  let size = 1;
  onSizeWanted(
    () => size,
    next => {
      size = next;
      // All of a card is measured by its letters.
      document.documentElement.style.fontSize = `${next * 100}%`;
    },
  );
}
