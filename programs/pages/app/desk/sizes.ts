/** As every browser has them. */
const SIZES: readonly number[] = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];

/** Undefined: there is none further that way. */
export function nextSize(size: number, by: 1 | -1): number | undefined {
  return SIZES[SIZES.indexOf(size) + by];
}

export function nearest(factor: number): number {
  const away = SIZES.map(size => Math.abs(size - factor));
  return SIZES[away.indexOf(Math.min(...away))] ?? 1;
}
