import { useLayoutEffect, useReducer } from 'preact/hooks';

/** Draws the component anew at every change, also one that comes before the page is painted. */
export function useChanges(onChange: (hear: () => void) => () => void): void {
  const [, redraw] = useReducer<number, void>(count => count + 1, 0);
  useLayoutEffect(() => onChange(redraw), [onChange]);
}
