/** Lets the oldest entries go until no more than `most` stand there. */
export function keepNewest(
  kept: Pick<Map<unknown, unknown>, 'size' | 'keys' | 'delete'>,
  most: number,
): void {
  for (const oldest of kept.keys()) {
    if (kept.size <= most) return;
    kept.delete(oldest);
  }
}
