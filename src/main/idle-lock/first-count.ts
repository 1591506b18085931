/** A number that somebody waits for; only the first one given counts. */
export interface FirstCount {
  readonly came: Promise<number>;
  /** Null until it came. */
  value(): number | null;
  give(count: number): void;
}

export function firstCount(): FirstCount {
  let value: number | null = null;
  let settle: (count: number) => void = () => {};
  const came = new Promise<number>(resolve => {
    settle = resolve;
  });
  return Object.freeze({
    came,
    value: () => value,
    give(count: number) {
      value ??= count;
      settle(value);
    },
  });
}
