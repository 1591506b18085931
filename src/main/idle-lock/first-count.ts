export type FirstCount = ReturnType<typeof firstCount>;

/** A number that somebody waits for; only the first one given counts. */
export function firstCount() {
  let value: number | null = null;
  let settle: (count: number) => void = () => {};
  const came = new Promise<number>(resolve => {
    settle = resolve;
  });
  return Object.freeze({
    came,
    /** Null until it came. */
    value: () => value,
    give(count: number) {
      value ??= count;
      settle(value);
    },
  });
}
