/** What of the page is on the screen, in root letter heights. */
interface Screen {
  /** How far the board's first row lies above the screen's upper edge. */
  readonly above: number;
  readonly height: number;
  /** The board's width. */
  readonly width: number;
}

export type Visible = ReturnType<typeof visibleCards>;

const GAP = 1;
const ROW = 13 + GAP;
const LEAST_WIDTH = 17;
/** So that nothing is missing while the person scrolls or goes on with the keyboard. */
const ROWS_AROUND = 2;

/**
 * Which cards to draw. They all have one height, as `notes.css` says, so the place of each is
 * known without drawing those before it.
 */
export function visibleCards({ above, height, width }: Screen) {
  const columns = Math.max(1, Math.floor((width + GAP) / (LEAST_WIDTH + GAP)));
  const first = Math.max(0, Math.floor((above + GAP) / ROW));
  const last = Math.max(0, Math.ceil((above + height) / ROW) + ROWS_AROUND);
  return {
    columns,
    /** The place of the first card on the screen. */
    first: first * columns,
    from: Math.max(0, first - ROWS_AROUND) * columns,
    to: last * columns,
  };
}

/**
 * The places of the cards to draw. The card that has the keyboard, or gets it by Tab, stays wherever the
 * page is scrolled, else it would lose it; so do those around it, where the arrows lead from there.
 */
export function drawnPlaces({ columns, from, to }: Visible, reached: number, count: number) {
  const places = new Set<number>();
  for (let place = reached - columns; place <= reached + columns; place += 1) places.add(place);
  for (let place = from; place < to; place += 1) places.add(place);
  return [...places].filter(place => place >= 0 && place < count).sort((a, b) => a - b);
}

/** How far down a card goes when the columns change, in root letter heights. */
export function wayDown(place: number, before: Visible, now: Visible): number {
  return (Math.floor(place / now.columns) - Math.floor(place / before.columns)) * ROW;
}
