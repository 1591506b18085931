/** What of the page is on the screen, in root letter heights. */
export interface Screen {
  /** How far the board's first row lies above the screen's upper edge. */
  readonly above: number;
  readonly height: number;
  /** The board's width. */
  readonly width: number;
}

export interface Visible {
  readonly columns: number;
  readonly from: number;
  readonly to: number;
}

const GAP = 1;
const ROW = 13 + GAP;
const LEAST_WIDTH = 17;
/** So that nothing is missing while the person scrolls or goes on with the keyboard. */
const ROWS_AROUND = 2;

/**
 * Which cards to draw. They all have one height, as `desktop.css` says, so the place of each is
 * known without drawing those before it.
 */
export function visibleCards({ above, height, width }: Screen): Visible {
  const columns = Math.max(1, Math.floor((width + GAP) / (LEAST_WIDTH + GAP)));
  const first = Math.max(0, Math.floor(above / ROW) - ROWS_AROUND);
  const last = Math.max(0, Math.ceil((above + height) / ROW) + ROWS_AROUND);
  return { columns, from: first * columns, to: last * columns };
}
