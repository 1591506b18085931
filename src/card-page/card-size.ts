import { nextSize, onSizeKeys } from '../shared/page-sizes.ts';

/** One notch of a wheel turns a good deal further. */
const TURN_PX = 40;

/** Lets the person draw the cards larger, by keys as by the wheel. */
export function followCardSize(): void {
  let size = 1;
  let turned = 0;

  function become(next: number) {
    size = next;
    // All of a card is measured by its letters.
    document.documentElement.style.fontSize = `${next * 100}%`;
  }

  onSizeKeys(() => size, become);
  // The engine would do it in its own way, from which no key leads back.
  const hear = (event: WheelEvent) => {
    if (!event.ctrlKey) return;
    event.preventDefault();
    turned += event.deltaY;
    if (Math.abs(turned) < TURN_PX) return;
    become(nextSize(size, turned < 0 ? 1 : -1) ?? size);
    turned = 0;
  };
  addEventListener('wheel', hear, { passive: false });
}
